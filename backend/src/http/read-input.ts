import type { Operation } from "@zova/client/operations/operation";
import type { FastifyRequest } from "fastify";
import type { z } from "zod";
import { refuse } from "./refusal.ts";

/** Path, query and body as the one record that the row describes. */
export function readInput(row: Operation, request: FastifyRequest): Record<string, unknown> {
  const hasBody = row.method !== "GET" && row.method !== "DELETE";
  const raw = hasBody ? (request.body ?? {}) : readQuery(row.input.shape, request.query as Record<string, unknown>);
  if (typeof raw !== "object" || Array.isArray(raw)) refuse(400, "request.invalid", "The body must be a JSON object.");
  const parsed = row.input.safeParse({ ...raw, ...(request.params as object) });
  if (parsed.success) return parsed.data;
  const issue = parsed.error.issues[0];
  const where = issue?.path.length ? `${issue.path.join(".")}: ` : "";
  return refuse(400, "request.invalid", `${where}${issue?.message ?? "This request can't be read."}`);
}

/** A query holds texts only: a member that takes no text gets the number, the flag or the list that the text stands for. */
function readQuery(shape: z.core.$ZodLooseShape, query: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(query).map(([name, value]) => {
      const member = shape[name] as z.ZodType | undefined;
      const readings = [value, plainValue(value), [value].flat()];
      return [name, readings.find((reading) => member?.safeParse(reading).success) ?? value];
    }),
  );
}

function plainValue(text: unknown): unknown {
  if (text === "true" || text === "false") return text === "true";
  return typeof text === "string" && /^-?\d{1,15}$/.test(text) ? Number(text) : text;
}
