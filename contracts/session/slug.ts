const words = (list: string) => list.trim().split(/\s+/);

/** The order counts: a session's name must be the same on every surface and for ever. */
export const SLUG_ADJECTIVES: readonly string[] = words(`
  amber bold brisk calm candid cedar civil clear cobalt copper coral crisp deft dry early even fleet
  frank gentle glad grave green hardy honest iron keen late lean level lucid mellow mild noble north
  olive pale plain prime quiet rapid sober solid sound spare steady stern swift tidy
`);

export const SLUG_NOUNS: readonly string[] = words(`
  anvil arch basin beacon bridge brook cairn cedar cliff comet crane delta dune ember fern fjord
  flint gale glade grove harbor hawk heron kestrel knoll lantern ledge linnet loom mesa moor otter
  oxbow pine quarry quill reef ridge sable shoal sparrow spruce summit tarn thrush trace vale wren
`);

/** FNV-1a over UTF-16 code units, as an unsigned 32-bit number. */
export function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  return hash >>> 0;
}

/** The end of an id, as people compare it. */
export function idFragment(id: string): string {
  return (
    id
      .replace(/[^A-Za-z0-9]/g, "")
      .slice(-4)
      .toLowerCase() || "0000"
  );
}

/** A name that people can say for a session or a job, derived from its id. */
export function sessionSlug(id: string | null | undefined): string {
  if (!id) return "unnamed-0000";
  const hash = fnv1a(id);
  const adjective = SLUG_ADJECTIVES[hash % SLUG_ADJECTIVES.length];
  const noun = SLUG_NOUNS[Math.floor(hash / SLUG_ADJECTIVES.length) % SLUG_NOUNS.length];
  return `${adjective}-${noun}-${idFragment(id)}`;
}
