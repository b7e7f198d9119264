/**
 * Formats runner output by reading job ids and vendors out of the text itself. A start line stores
 * the job's vendor in a map, later lines are matched against it, and an end line removes the
 * entry. The map belongs to one formatter, so lines about a job must pass through the same one, in
 * order.
 */
const REMEMBERED_JOBS = 64;

const START = /▶\s+(\S+)\s+·\s+\S+\s+·\s+job\s+([0-9a-f][0-9a-f-]{7,})/i;
const END = /■\s+job\s+([0-9a-f]{8})\b.*→/i;
const SHORT_ID = /\b[0-9a-f]{8}\b/gi;
/**
 * An id that isn't remembered counts only in these phrases; eight hex digits alone may be
 * something else, such as a commit.
 */
const NAMED_JOB = /\bjob\s+[0-9a-f]{8}\b|^\s*[0-9a-f]{8}:|\bfor\s+[0-9a-f]{8}\b/i;

/** Puts the time before each line, and the job and its vendor when the line speaks of one. */
export function createRunnerLineFormatter(now: () => Date = () => new Date()): (text: string) => string {
  const vendors = new Map<string, string>();

  const remember = (id: string, vendor: string) => {
    // Deleting first moves a repeated id to the end, so the first key is the one remembered
    // longest ago; a 65th job pushes it out.
    vendors.delete(id);
    vendors.set(id, vendor);
    const [oldest] = vendors.keys();
    if (vendors.size > REMEMBERED_JOBS && oldest) vendors.delete(oldest);
  };
  const attribute = (line: string): { id: string; vendor: string } | undefined => {
    const [, vendor, startedId] = START.exec(line) ?? [];
    if (vendor && startedId) {
      const id = startedId.slice(0, 8).toLowerCase();
      remember(id, vendor);
      return { id, vendor };
    }
    const ids = (line.match(SHORT_ID) ?? []).map((id) => id.toLowerCase());
    const known = ids.find((id) => vendors.has(id));
    const id = known ?? (NAMED_JOB.test(line) ? ids[0] : undefined);
    return id ? { id, vendor: vendors.get(id) ?? "unknown" } : undefined;
  };
  const format = (line: string): string => {
    if (!line.trim()) return line;
    const body = line.replace(/^\[runner\]\s?/, "");
    // Comes before the delete below, so the end line itself still shows its vendor.
    const job = attribute(line);
    const endedId = END.exec(line)?.[1]?.toLowerCase();
    if (endedId) vendors.delete(endedId);
    return `${now().toISOString()} [runner] ${job ? `job=${job.id} vendor=${job.vendor} · ` : ""}${body}`;
  };
  return (text) => text.split("\n").map(format).join("\n");
}
