import type { z } from "zod";
import { sampleRecords } from "./sample-records.ts";

/** A copy of the record with another value at the path; an absent value takes the member away. */
export function withValueAt(record: unknown, [key, ...rest]: readonly string[], value: unknown): unknown {
  if (key === undefined) return value;
  const copy = (Array.isArray(record) ? [...record] : { ...(record as object) }) as Record<string, unknown>;
  copy[key] = withValueAt(copy[key], rest, value);
  if (copy[key] === undefined) delete copy[key];
  return copy;
}

function words(issue: z.core.$ZodIssue): string {
  if (issue.code === "invalid_key") return issue.issues.map(words).join();
  return issue.code === "custom" ? issue.message : issue.code;
}

/** Why a sample with these changes, by path, is refused: our own sentences, and the library's codes. */
export function refusalsOf(name: string, changes: Readonly<Record<string, unknown>>): string[] {
  const { schema, record } = sampleRecords[name]!;
  const changed = Object.entries(changes).reduce(
    (result, [path, value]) => withValueAt(result, path.split("."), value),
    record,
  );
  return schema.safeParse(changed).error?.issues.map((issue) => `${issue.path.join(".")}: ${words(issue)}`) ?? [];
}
