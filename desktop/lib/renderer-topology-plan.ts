import { TopologyPlan } from "@zova/contracts/crew/topology-plan";
import { z } from "zod";

const REFUSAL = "That topology plan is not a shape ZOVA issues";

/** A plan that a page sends, as a record or as the text of a document. */
export function requireRendererTopologyPlan(plan: unknown): TopologyPlan {
  const isRecord = typeof plan === "object" && plan !== null;
  if (!isRecord && typeof plan !== "string") throw new Error(`${REFUSAL}.`);
  const parsed = TopologyPlan.safeParse(isRecord ? plan : parsedJson(plan));
  if (!parsed.success) throw new Error(`${REFUSAL}: ${z.prettifyError(parsed.error)}`);
  return parsed.data;
}

function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(`${REFUSAL}: it is no JSON text`);
  }
}
