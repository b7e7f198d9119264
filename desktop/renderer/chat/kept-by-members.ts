/**
 * Makes a function of a list remember its answer while the list has the same members. Views that compare by identity
 * then redraw only what changed, however long the whole is. Answers are forgotten with the list's first member.
 */
export function keptByMembers<Member extends object, Answer>(
  answer: (members: readonly Member[]) => Answer,
): (members: readonly Member[]) => Answer {
  const known = new WeakMap<Member, { members: readonly Member[]; answer: Answer }>();
  return (members) => {
    const [first] = members;
    const last = first && known.get(first);
    if (last && last.members.length === members.length && last.members.every((one, at) => one === members[at])) {
      return last.answer;
    }
    const now = answer(members);
    if (first) known.set(first, { members, answer: now });
    return now;
  };
}
