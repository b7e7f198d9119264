import { parseJson } from "@zova/client/parse-json";

/** A tool may print other things between its records. */
export function readJsonLine(line: string): object | undefined {
  return line.startsWith("{") ? (parseJson(line) as object | undefined) : undefined;
}
