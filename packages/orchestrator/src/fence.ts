import { randomBytes } from "node:crypto";

export type Fence = (name: string, text: string) => string;

/** Marks where a text of somebody else begins and ends. Who wrote it doesn't know the mark, and so can't end it early. */
export function createFence(): Fence {
  const mark = randomBytes(6).toString("hex");
  return (name, text) => `<${name} ${mark}>\n${text}\n</${name} ${mark}>`;
}
