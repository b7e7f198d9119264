import { parseJson } from "@zova/client/parse-json";
import { TopologyPlan } from "@zova/contracts/crew/topology-plan";
import { z } from "zod";

const REFUSAL = "That topology plan is not a shape ZOVA issues";

/** A plan that a page sends, as a record or as the text of a document. */
export function requireRendererTopologyPlan(plan: unknown): TopologyPlan {
  const isRecord = typeof plan === "object" && plan !== null;
  if (!isRecord && typeof plan !== "string") throw new Error(`${REFUSAL}.`);
  const record = isRecord ? plan : parseJson(plan);
  if (record === undefined) throw new Error(`${REFUSAL}: it is no JSON text`);
  const parsed = TopologyPlan.safeParse(record);
  if (!parsed.success) throw new Error(`${REFUSAL}: ${z.prettifyError(parsed.error)}`);
  return parsed.data;
}
