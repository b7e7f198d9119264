import type { MemoryNote } from "@zova/contracts/memory/memory-note";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { classifyHandoffPacket } from "./handoff-packet.ts";

/** A place in the code to look up. */
interface AutoContext {
  input: { module: string } | { symbol: string };
  label: string;
}

/** A file in a folder, as people write it in a sentence. */
const FILE_PATH = /(?:[\w.-]+\/)+[\w.-]+\.\w+/;

/** Where a task's work lies: what its title names, else what was changed last, else what the crew noted. */
export function autoContext(task: {
  title: string;
  /** Oldest first. */
  handoffs: readonly Pick<HandoffRecord, "packetJson">[];
  notes: readonly Pick<MemoryNote, "modules" | "symbols">[];
}): AutoContext | null {
  const [named] = FILE_PATH.exec(task.title) ?? [];
  const changed = task.handoffs
    .map(({ packetJson }) => classifyHandoffPacket(packetJson).packet?.changedFiles[0])
    .findLast(Boolean);
  const symbol = task.notes.flatMap(({ symbols }) => symbols)[0];
  const module = named ?? changed ?? (symbol ? undefined : task.notes.flatMap(({ modules }) => modules)[0]);
  if (module) return { input: { module }, label: module };
  return symbol ? { input: { symbol }, label: symbol } : null;
}
