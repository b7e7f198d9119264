/*
 * Counts the reads and the revision requests that remembered looks cost, against a fake brain. Its
 * getRevision answers at once, except when asked to wait on the revision it already has; then it
 * hangs until the test changes it.
 */
import { expect, test, vi } from "vitest";
import { createBrainRevision } from "./brain-revision.ts";

/** A brain whose revision the test moves. */
function startBrain() {
  let revision = "1";
  let wake = () => {};
  const getRevision = vi.fn(async ({ since }: { since?: string } = {}) => {
    if (since === revision) {
      await new Promise<void>((resolve) => {
        wake = resolve;
      });
    }
    return revision;
  });
  return {
    getRevision,
    change(next: string) {
      revision = next;
      wake();
    },
  };
}

test("as long as nothing happens, looks at the brain ask it nothing", async () => {
  const brain = startBrain();
  const revision = createBrainRevision(() => brain);
  const read = vi.fn(async (question: string) => ({ question }));
  const look = revision.remember(read);
  void revision.follow();
  // The second call is the one that waits for a change; from then on the revision is watched.
  await vi.waitFor(() => expect(brain.getRevision).toHaveBeenCalledTimes(2));

  const first = await look("one");
  const asked = brain.getRevision.mock.calls.length;
  expect(await look("one")).toBe(first);
  expect(brain.getRevision).toHaveBeenCalledTimes(asked);
  await look("another");
  expect(read).toHaveBeenCalledTimes(2);

  revision.noteWrite();
  await look("another");
  // A write makes the next look ask for the revision once, but as that is still "1", the
  // remembered answer holds.
  expect([read.mock.calls.length, brain.getRevision.mock.calls.length]).toEqual([2, asked + 1]);

  brain.change("2");
  // The follower notices the change a little later, and until then a look may still get the old
  // answer.
  await vi.waitFor(async () => {
    await look("another");
    expect(read).toHaveBeenCalledTimes(3);
  });
});

test("what couldn't be read whole, or from a silent brain, is read again", async () => {
  const brain = startBrain();
  // Only the first answer is false, and so not whole.
  const read = vi.fn(async () => read.mock.calls.length > 1);
  const look = createBrainRevision(() => brain).remember(read, (isWhole) => isWhole);
  await look();
  brain.getRevision.mockRejectedValueOnce(new Error("gone"));
  await look();
  await look();
  await look();
  // The first answer isn't whole, the second has no revision, the third is kept and serves the
  // fourth look.
  expect(read).toHaveBeenCalledTimes(3);
});
