/**
 * The ids whose chain of parents runs into a circle. Every link is walked once, so that a long hostile list stays
 * cheap. A chain ends at an id without a parent and at one that nobody has.
 */
export function idsLeadingIntoCircles(parentOf: ReadonlyMap<string, string | null | undefined>): Set<string> {
  const circling = new Set<string>();
  const settled = new Set<string>();
  for (const start of parentOf.keys()) {
    const walk = new Set<string>();
    let id: string | null | undefined = start;
    while (id != null && parentOf.has(id) && !settled.has(id) && !walk.has(id)) {
      walk.add(id);
      id = parentOf.get(id);
    }
    const circles = id != null && (walk.has(id) || circling.has(id));
    for (const passed of walk) {
      settled.add(passed);
      if (circles) circling.add(passed);
    }
  }
  return circling;
}
