/**
 * Answers `after` with every part that equals its counterpart in `before` replaced by that very part. Views that
 * compare by identity then redraw only what has changed. For plain data; lists of records are matched by their ids.
 */
export function keepUnchanged<Value>(before: unknown, after: Value): Value {
  if (before === after || !isPlain(before) || !isPlain(after)) return after;
  const kept = Array.isArray(after) ? keepItems(before, after) : keepMembers(before, after);
  return kept as Value;
}

type Plain = Record<string, unknown>;

function isPlain(value: unknown): value is Plain {
  return typeof value === "object" && value !== null;
}

function keepItems(before: Plain, after: readonly unknown[]): unknown {
  if (!Array.isArray(before)) return after;
  const byId = new Map(before.map((item) => [idOf(item), item]));
  const kept = after.map((item, index) => {
    const id = idOf(item);
    return keepUnchanged(id === undefined ? before[index] : byId.get(id), item);
  });
  return kept.length === before.length && kept.every((item, index) => item === before[index]) ? before : kept;
}

function keepMembers(before: Plain, after: Plain): Plain {
  if (Array.isArray(before)) return after;
  const names = Object.keys(after);
  let same = names.length === Object.keys(before).length;
  const kept: Plain = {};
  for (const name of names) {
    kept[name] = keepUnchanged(before[name], after[name]);
    same &&= kept[name] === before[name] && Object.hasOwn(before, name);
  }
  return same ? before : kept;
}

function idOf(item: unknown): unknown {
  return isPlain(item) ? item.id : undefined;
}
