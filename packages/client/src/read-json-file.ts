import { readFileSync } from "node:fs";
import type { z } from "zod";

/** The record in the file, or undefined when it is missing, unreadable or of another form. */
export function readJsonFile<S extends z.ZodType>(path: string, schema: S): z.output<S> | undefined {
  try {
    return schema.safeParse(JSON.parse(readFileSync(path, "utf8"))).data;
  } catch {
    return undefined;
  }
}
