/*
 * Tests what is planned from a series of looks, then how a plan is carried out on a stubbed shell.
 * The first group calls planOsAttention directly and hands each plan to the next look as its
 * memory. The second goes through createOsAttention, with captured notices and fake timers so that
 * delayed closing can be stepped through.
 */
import type { Notice } from "@zova/shell/shell";
import { afterEach, beforeEach, describe, expect, type Mock, test, vi } from "vitest";
import {
  type AttentionJob,
  EMPTY_OS_ATTENTION_MEMORY,
  type OsAttentionInput,
  osAttentionKey,
  planOsAttention,
} from "./os-attention.ts";
import { createOsAttention } from "./perform-os-attention.ts";

const approval = (id: string) => ({ id, status: "pending", kind: "merge", taskId: "t", chatId: "c" }) as const;
const question = (id: string, askedAt = "2026-01-01T00:00:00.000Z") => ({ id, askedAt, taskId: "t" });
/**
 * The gate id decides whether this job gets a notice of its own or is covered by the approval or
 * question that holds it.
 */
const blocked = (id: string, pendingGateId: string | null): AttentionJob => ({
  id,
  chatId: "c",
  status: "running",
  inputState: "blocked",
  pendingGateId,
});

/** The plans of several looks, one after the other. */
function plans(...inputs: OsAttentionInput[]) {
  let memory = EMPTY_OS_ATTENTION_MEMORY;
  return inputs.map((input) => {
    const plan = planOsAttention(input, memory);
    // A plan carries the delivered keys and source records of the memory type, so it can be passed
    // on whole.
    memory = plan;
    return { badge: plan.badge, shown: plan.notifications.map(({ title }) => title), clears: plan.clears };
  });
}

describe("what waits for the person", () => {
  test("nothing", () => {
    const plan = planOsAttention({});
    expect(plan).toMatchObject({ badge: 0, notifications: [], clears: [] });
    expect(Object.keys(plan.sources)).toEqual(["approvals", "questions", "jobs", "workflowRuns"]);
  });

  test("is shown once, counted, and withdrawn when settled", () => {
    // The badge goes from 2 approvals and 1 question (3), to 1 and 1 (2), to 1 and 1 with 2
    // proposals (4). The changed askedAt gives the question a new key, so it is shown again and
    // its old key withdrawn.
    const [first, second, third] = plans(
      { approvals: [approval("a"), approval("b")], questions: [question("q")] },
      { approvals: [approval("b")], questions: [question("q")] },
      { approvals: [approval("b")], questions: [question("q", "later")], workflowProposals: 2 },
    );
    expect(first).toMatchObject({ badge: 3, clears: [] });
    expect(first?.shown).toEqual([
      "ZOVA review required: merge",
      "ZOVA review required: merge",
      "ZOVA question needs your answer",
    ]);
    expect(second).toEqual({ badge: 2, shown: [], clears: [osAttentionKey("approval", "a", "pending")] });
    expect(third).toMatchObject({ badge: 4, shown: ["ZOVA question needs your answer"], clears: [expect.any(String)] });
  });

  test("a blocked job counts only when its gate has no notice of its own", () => {
    // Job "j" waits on approval "a", which is shown itself. "k" names a gate that is not in the
    // input and "l" names none, so the badge is 1 approval and 2 jobs.
    const input = { approvals: [approval("a")], jobs: [blocked("j", "a"), blocked("k", "other"), blocked("l", null)] };
    expect(plans(input)[0]).toMatchObject({
      badge: 3,
      shown: [expect.anything(), ...Array(2).fill("ZOVA job is blocked at a gate")],
    });
  });

  test("a source that can't be read settles nothing, and is told at the fifth look", () => {
    // The job stays covered through the unread looks because gate "a" is remembered from the first
    // one.
    const unread: OsAttentionInput = { jobs: [blocked("j", "a")], incompleteSources: ["approvals"] };
    const looks = plans({ approvals: [approval("a")] }, unread, unread, unread, unread, unread, {
      approvals: [approval("a")],
    });
    // Looks 1 to 4 are the first four unread ones and say nothing; look 5 reaches the threshold of
    // five.
    for (const look of looks.slice(1, 5)) expect(look).toEqual({ badge: 1, shown: [], clears: [] });
    expect(looks[5]).toEqual({ badge: 1, shown: ["ZOVA attention may be stale"], clears: [] });
    // Approval "a" was kept as delivered all along, so its return shows nothing new and only the
    // stale notice is withdrawn.
    expect(looks[6]).toEqual({
      badge: 1,
      shown: [],
      clears: [osAttentionKey("stale_source", "approvals", "unavailable")],
    });
  });

  test("an event only adds", () => {
    const [, event] = plans({ approvals: [approval("a")] }, { mode: "event", approvals: [approval("b")] });
    // A null badge means no statement about the count, and approval "a" is not withdrawn although
    // the event leaves it out.
    expect(event).toEqual({ badge: null, shown: ["ZOVA review required: merge"], clears: [] });
  });
});

describe("on the desktop", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  test("an ended job is told once, unless the person looks at its chat, and stays readable", () => {
    const notices: (Notice & { close: Mock<() => void> })[] = [];
    const openTarget = vi.fn();
    const attend = createOsAttention({
      shell: {
        notify: (notice) => {
          notices.push({ ...notice, close: vi.fn<() => void>() });
          return notices.at(-1)!;
        },
        setBadge: () => {},
      },
      soundEnabled: () => true,
      openTarget,
    });
    const ended = (id: string, focusedChatId: string | null) =>
      attend({ mode: "event", terminalTransitions: [{ id, chatId: "c", status: "failed" }], focusedChatId });

    ended("seen", "c");
    // The ending was already met while its chat was in focus, so it stays untold after the focus
    // moves away.
    ended("seen", null);
    ended("unseen", "other");
    // This poll no longer lists the ended job; its notice must neither close at once nor be told
    // again by the event that follows.
    attend({});
    ended("unseen", null);
    expect(notices.map(({ title, silent }) => [title, silent])).toEqual([["ZOVA job failed", true]]);

    notices[0]!.clicked();
    expect(openTarget).toHaveBeenCalledWith({ chatId: "c", jobId: "unseen" });
    // Neither the poll nor the click closes the notice; that happens only as the ten seconds run
    // out.
    expect(notices[0]!.close).not.toHaveBeenCalled();
    vi.advanceTimersByTime(10_000);
    expect(notices[0]!.close).toHaveBeenCalledOnce();

    // An approval's notice differs: it may sound, and it closes at the first poll without the
    // approval, with no delay.
    attend({ approvals: [approval("a")] });
    attend({});
    expect(notices[1]).toMatchObject({ silent: false });
    expect(notices[1]!.close).toHaveBeenCalledOnce();
  });
});
