/*
 * Runs jobs through the vendors' real command line tools while a script plays the model, and
 * checks what the operator gets to see of them. A helper starts a brain and a crew for a single
 * test, queues one job and hands back functions that answer approvals, wait for words in the
 * stream and wait for the end. The scripted turns go through the tool and come back as stream
 * chunks, which the tests compare with the files on disk. The environment and the temporary folder
 * are shared by all tests here, while brain and crew belong to one test.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type AgentTool, agentTool } from "@zova/adapters/testing/agent-tool";
import type { ModelTurn } from "@zova/adapters/testing/model-service";
import { startTestBrain } from "@zova/backend/testing/test-brain";
import { areBuilt } from "@zova/client/testing/programs";
import type { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { type LaneProfile, laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { afterAll, beforeAll, describe, type TestContext, test, vi } from "vitest";
import { startRealCrew } from "./testing/start-real-crew.ts";

// The vendors' own tools at work, with a scripted stand-in for their model services.

const tools: { tool: AgentTool; vendor: VendorId; shellTool: string }[] = [
  { tool: "claude", vendor: "claude-code", shellTool: "Bash" },
  { tool: "codex", vendor: "codex", shellTool: "Codex command" },
  { tool: "opencode", vendor: "opencode", shellTool: "bash" },
];

let worktrees: string;
beforeAll(() => {
  worktrees = mkdtempSync(join(tmpdir(), "zova-worktrees-"));
  // Stubbed once for the whole process and not in each test, because concurrent tests would
  // overwrite each other's value.
  vi.stubEnv("ZOVA_DATA_DIR", worktrees);
  vi.stubEnv("ZOVA_FAKE_VENDOR", "1");
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(worktrees, { recursive: true, force: true });
});

/**
 * Takes the test's own context, since concurrent tests can't share one onTestFinished. The lane
 * profile is stored before the crew starts and the job is queued last, so the job finds both in
 * place.
 */
async function begin(
  { onTestFinished }: TestContext,
  { tool, vendor }: (typeof tools)[number],
  script: ModelTurn[],
  job: Partial<DispatchInput> = {},
  profile: Partial<LaneProfile> = {},
) {
  const brain = await startTestBrain();
  await brain.operator.putLaneProfile(vendor, laneProfileSchema.parse(profile));
  const { service, stop } = await startRealCrew(brain, tool, script);
  // The crew stops first, as it works against the brain.
  onTestFinished(async () => {
    await stop();
    await brain.stop();
  });
  const { operator, workspace } = brain;
  const { id: chatId } = await operator.createChat({ workspacePath: workspace });
  // The test's own fields come last and win. A test that gives only a role keeps the brief "go"
  // and the chat made above.
  const { id } = await operator.enqueueDispatch({ vendor, brief: "go", chatId, ...job });
  const read = async () => (await operator.listStreamChunks({ runId: id })).map(({ content }) => content);
  return {
    id,
    operator,
    workspace,
    read,
    service,
    /** The operator's word on the first thing that is asked. */
    async decide(status: "approved" | "rejected") {
      // An empty list is truthy and would end the wait at once, hence the check of its length. The
      // 40 seconds stay below the 60 that a test has.
      const [approval] = await vi.waitUntil(async () => {
        const waiting = await operator.listPendingApprovals();
        return waiting.length > 0 && waiting;
      }, 40_000);
      await operator.resolveApproval({ approvalId: approval?.id ?? "", status, surface: "desktop" });
      return approval;
    },
    // Joined without a separator, so that words split over two chunks are found too.
    hear: (text: string) => vi.waitUntil(async () => (await read()).join("").includes(text), { timeout: 20_000 }),
    end: async (): Promise<DispatchJob> => {
      // One call waits 20 seconds at most and may come back with a job that still runs, so it asks
      // again until there is an end time. Only the test's own timeout bounds the loop.
      for (;;) {
        const job = await operator.getDispatchJob(id, { waitMs: 20_000 });
        if (job.endedAt) return job;
      }
    },
  };
}

for (const one of tools) {
  describe.runIf(agentTool(one.tool))(one.vendor, { concurrent: true, timeout: 60_000 }, () => {
    test("works, hears the operator, and its words and tool calls are in the stream", async (context) => {
      const { expect } = context;
      const { id, operator, workspace, service, decide, hear, read, end } = await begin(context, one, [
        { text: "Writing it.", shell: "echo hi > f && cat f" },
        { text: "All done now.", delayMs: 1000 },
        { text: "And tidied up." },
      ]);
      // Codex keeps its commands in a sandbox, and Claude Code knows this one for an edit.
      if (one.tool === "opencode") await decide("approved");
      // The operator's word has to come after the command, as the order is checked below. The next
      // turn is delayed by a second, which keeps the agent at work while the word arrives.
      await hear(`${one.shellTool} completed`);
      await operator.steerDispatchJob(id, "tidy up too");
      const job = await end();
      expect(job).toMatchObject({ status: "done", exitCode: 0 });
      expect(readFileSync(join(job.executionPath ?? "", "f"), "utf8")).toBe("hi\n");
      // The job's file lies under its execution path. Finding none here shows that the agent
      // worked in a copy.
      expect(existsSync(join(workspace, "f")), "in the operator's own files").toBe(false);
      const { shellTool } = one;
      const steps = ["Writing it.", `${shellTool} started`, `${shellTool} completed`, "[you] tidy up too"];
      const said = (await read()).join("");
      const places = steps.map((step) => said.indexOf(step));
      // indexOf gives -1 for a step that is missing. Places such as -1, 5, 9, 12 are in order too,
      // so the check below wouldn't notice a missing first step.
      expect(Math.min(...places)).toBeGreaterThanOrEqual(0);
      expect(places).toEqual(places.toSorted((a, b) => a - b));
      expect(service.heard(/tidy up too/)).toBe(true);
    });
  });
}

/**
 * The cast to a tuple of one gives the first entry a type without undefined. It relies on claude
 * being first in the table, as the next test relies on opencode being third.
 */
const [claude] = tools as [(typeof tools)[number]];
describe.runIf(agentTool("opencode"))("OpenCode", { timeout: 60_000 }, () => {
  test("edits in its task's own copy of the files, and asks nobody", async (context) => {
    const { expect } = context;
    const { end } = await begin(context, tools[2]!, [
      { tool: "write", input: { filePath: "notes.md", content: "Noted.\n" } },
      { text: "Written." },
    ]);
    // Nothing here answers an approval, so the job has to get to its end without one.
    const job = await end();
    expect(job).toMatchObject({ status: "done", result: "Written." });
    expect(readFileSync(join(job.executionPath ?? "", "notes.md"), "utf8")).toBe("Noted.\n");
  });
});

describe.runIf(agentTool("claude"))("an agent", { concurrent: true, timeout: 60_000 }, () => {
  test("asks the operator, and does without what he refuses", async (context) => {
    const { expect } = context;
    const { decide, read, end } = await begin(context, claude, [
      { shell: "git init forbidden" },
      { text: "Then not." },
    ]);
    // Has to come before the wait for the end, because the agent's command is held until the
    // operator has answered.
    expect(await decide("rejected")).toMatchObject({
      kind: "command",
      toolName: "Bash",
      evidence: { details: { command: "git init forbidden" } },
    });
    const job = await end();
    expect(job).toMatchObject({ status: "done", result: "Then not." });
    // The command would have made this folder, so its absence shows that it never ran.
    expect(existsSync(join(job.executionPath ?? "", "forbidden"))).toBe(false);
    expect((await read()).join("\n")).toContain("ZOVA denied: The operator refused this.\nBash denied");
  });

  test("whose role only reads can't write, whatever its lane allows", async (context) => {
    const { expect } = context;
    // Both commands would create the same name, one as a file and one as a folder, so a single
    // look at the disk covers both. The profile is as permissive as it can be made here, to show
    // that the role outweighs it.
    const { read, end } = await begin(
      context,
      claude,
      [{ shell: "echo hi > written" }, { shell: "git init written" }, { text: "I only read." }],
      { role: "reviewer" },
      {
        permissionMode: "full-auto",
        sandbox: "full-access",
        allowedTools: ["Bash", "Write"],
        extraArgs: ["--allowedTools", "Bash"],
      },
    );
    const job = await end();
    expect(job).toMatchObject({ status: "done", result: "I only read." });
    expect(existsSync(join(job.executionPath ?? "", "written"))).toBe(false);
    // One refusal for each of the two commands. With only one, the other could have failed for a
    // reason of its own.
    expect((await read()).filter((line) => line === "Bash denied")).toHaveLength(2);
  });

  test("is stopped together with its command", async (context) => {
    const { expect } = context;
    // The sleep is far longer than the test's timeout, so the job can only end in time by being
    // stopped.
    const { id, operator, decide, hear, read, end } = await begin(context, claude, [
      { shell: "git init begun && sleep 600" },
    ]);
    await decide("approved");
    // Waits until the approval has reached the stream, so that the interrupt meets a command that
    // was let through and not an open question.
    await hear("Bash approved");
    await operator.interruptDispatchJob(id);
    expect(await end()).toMatchObject({ status: "interrupted" });
    expect((await read()).at(-1)).toMatch(/^Bash (failed|denied)$/);
  });

  test("that prints its own token shows it to nobody", async (context) => {
    const { expect } = context;
    // With -o and -h grep prints the bare match without the line around it or a file name. That is
    // why the whole result is expected to be the redaction mark.
    const { id, operator, decide, end } = await begin(context, claude, [
      { shell: "grep -oh '[0-9a-f]\\{64\\}' $HOME/zova/runs/*/seat.json" },
      { text: "Seen." },
    ]);
    await decide("approved");
    expect(await end()).toMatchObject({ status: "done" });
    const chunks = await operator.listStreamChunks({ runId: id });
    const completed = chunks.find(({ content }) => content === "Bash completed");
    expect(completed?.detail?.result).toBe("[redacted]");
    // Turning everything into one string also covers the details of each chunk, and the terminal
    // is a second way by which the output could show.
    expect(JSON.stringify([chunks, await operator.readJobTerminal(id)])).not.toMatch(/[0-9a-f]{64}/);
  });

  test.runIf(areBuilt)("that waited for its worker isn't told of its end again", async (context) => {
    const { expect } = context;
    const script: ModelTurn[] = [
      { mcp: "zova/dispatch", input: { brief: "GOAL: count the files", vendor: "fake" } },
      { mcp: "zova/dispatch_status", input: { waitSeconds: 20 } },
      { text: "They are counted." },
    ];
    // Queued directly as an orchestrator's job, with no chat turn around it. The script dispatches
    // a worker, waits for it within the same turn and then answers.
    const { id, operator, service, end } = await begin(context, claude, script, { capabilityMode: "orchestrator" });
    const turn = await end();
    expect(turn).toMatchObject({ status: "done", result: "They are counted." });
    expect(service.heard(/The fake agent is done/)).toBe(true);
    const jobs = await operator.listDispatchJobs({ chatId: turn.chatId ?? "" });
    const worker = { vendor: "fake", parentJobId: id, status: "done", terminalSeenByParent: true };
    // An array has to match in length as well, so a third job, such as another turn started by the
    // worker's end, would fail this.
    expect(jobs).toMatchObject([{ id }, worker]);
  });
});
