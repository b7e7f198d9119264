/*
 * Drives startAgentSession from start to end, with the vendors' real tools against a scripted
 * model service on loopback. A table holds what differs by vendor, and the same tests run for each
 * tool that is installed; two more need no real tool. begin builds a throwaway home, a repository
 * and a service, starts a session at once and returns a way to start another in the same place.
 * Records pile up while a session runs, so the tests await its end, or a file that the scripted
 * command leaves, before they look.
 */
import { execFileSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { familyOf } from "@zova/core/process-family";
import { describe, type TestContext, test } from "vitest";
import type { z } from "zod";
import type { AgentHandlers, AgentJob, AgentPermissionRequest, AgentRecord } from "./agent-session.ts";
import { startAgentSession } from "./start-agent-session.ts";
import { type AgentTool, agentTool } from "./testing/agent-tool.ts";
import { environmentFor } from "./testing/environment-for.ts";
import { type ModelTurn, startModelService } from "./testing/model-service.ts";

/**
 * What the shared tests need to know of one vendor. `refusal` is what the model service answers,
 * and `refusalText` must match the text of the failed outcome that comes of it.
 */
interface Case {
  tool: AgentTool;
  vendor: AgentJob["vendor"];
  shellTool: string;
  /** A command that the tool may not run by itself. */
  forbidden(path: string): ModelTurn;
  refusal: ModelTurn["error"];
  refusalText: RegExp;
  /**
   * Compared only where a case sets it; the other vendors' quota goes unchecked.
   */
  quota?: object;
}

const cases: Case[] = [
  {
    tool: "claude",
    vendor: "claude-code",
    shellTool: "Bash",
    forbidden: (path) => ({ shell: `touch ${path}` }),
    refusal: { status: 401, type: "authentication_error" },
    refusalText: /refused the sign-in.*`claude auth login`/,
  },
  {
    tool: "codex",
    vendor: "codex",
    shellTool: "Codex command",
    // The extra input travels beside the command and asks for more than the sandbox grants, which
    // is what makes Codex put the question.
    forbidden: (path) => ({
      shell: `touch ${path}`,
      input: { sandbox_permissions: "require_escalated", justification: "Must I?" },
    }),
    refusal: { status: 429, type: "usage_limit_reached" },
    refusalText: /usage limit/,
    quota: { state: "exhausted", kind: "usage_limit" },
  },
  {
    tool: "opencode",
    vendor: "opencode",
    shellTool: "bash",
    forbidden: (path) => ({ shell: `touch ${path}` }),
    refusal: { status: 401, message: "invalid key" },
    refusalText: /invalid key.*`opencode auth login`/,
  },
];

/**
 * The profile is the schema's input, so a test names just the settings it cares about and parsing
 * fills in the rest. `onPermission` rides along with the job's fields, and `start` takes it out
 * again.
 */
type Changes = Partial<Omit<AgentJob, "profile">> & {
  profile?: z.input<typeof laneProfileSchema>;
  onPermission?: AgentHandlers["onPermission"];
  /** In the repository from the start. */
  files?: Record<string, string>;
};

/**
 * The session is already running when this returns. The home is the test's own, so settings and
 * sessions of the person who runs the tests stay out of it. `agentTool(tool)!` holds because the
 * suite is skipped where the tool is missing.
 */
async function begin({ onTestFinished }: TestContext, { tool, vendor }: Case, script: ModelTurn[], changes?: Changes) {
  // Codex warns of a home in the system's temporary folder, and lets its agents write there.
  const home = mkdtempSync(join(tool === "codex" ? dirname(agentTool(tool)!) : tmpdir(), "zova-agent-"));
  const cwd = join(home, "repository");
  mkdirSync(cwd);
  execFileSync("git", ["init", "-q", cwd]);
  const service = await startModelService(script);
  const env = environmentFor(tool, service.port, home);

  // Written before the session starts, so the tool finds them when it first looks at the folder.
  for (const [name, content] of Object.entries(changes?.files ?? {})) {
    mkdirSync(dirname(join(cwd, name)), { recursive: true });
    writeFileSync(join(cwd, name), content);
  }

  // Without an `onPermission` of its own, a session is allowed whatever it asks. `job` is spread
  // last, so a changed prompt or a session to resume wins over the defaults.
  function start({ profile = {}, onPermission = async () => ({ allow: true }), ...job }: Changes = {}) {
    const records: AgentRecord[] = [];
    const session = startAgentSession(
      { vendor, cwd, runDir: join(home, "run"), prompt: "go", profile: laneProfileSchema.parse(profile), env, ...job },
      { onRecord: (record) => void records.push(record), onPermission },
    );
    // Interrupting a session that is over does nothing, so this also suits tests that ended
    // normally; it matters when an assertion failed halfway.
    onTestFinished(async () => {
      session.interrupt();
      await session.ended;
    });
    const lines = () => records.flatMap((record) => ("content" in record ? [record.content] : []));
    return { session, records, lines };
  }

  // Vitest runs these hooks in reverse order. This one is registered before `start` adds its own,
  // so the session has ended before its service closes and its home is removed.
  onTestFinished(async () => {
    await service.close();
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  });
  return { home, cwd, service, start, ...start(changes) };
}

for (const one of cases) {
  const isHere = agentTool(one.tool) !== undefined;
  const title = isHere ? one.vendor : `${one.vendor} (not installed: node tools/install-agent-tools.js)`;
  // A missing tool skips its tests, and the title then says how to install it.
  describe.runIf(isHere)(title, { concurrent: true, timeout: 40_000 }, () => {
    test("says something, runs a command, and is done", async (context) => {
      const { expect } = context;
      const { cwd, session, records } = await begin(context, one, [
        { text: "Writing it.", shell: "echo hi > f && cat f" },
        { text: "All done now.", usage: { cached: 60 } },
      ]);
      // Only the last message is the outcome's text: "Writing it." was dropped when the second
      // message began.
      expect(await session.ended).toEqual({ status: "done", exitCode: 0, text: "All done now." });
      expect(readFileSync(join(cwd, "f"), "utf8")).toBe("hi\n");

      const told = records.filter(({ kind }) => kind === "activity");
      // Arrays must match in length too, so this also rules out stray activity. Codex runs this
      // command without asking, hence no approval line for it.
      expect(told).toMatchObject([
        { content: `${one.shellTool} started`, detail: { args: "echo hi > f && cat f" } },
        ...(one.tool === "codex" ? [] : [{ content: `${one.shellTool} approved` }]),
        { content: `${one.shellTool} completed`, detail: { result: "hi" } },
      ]);
      const messages = records.flatMap(({ kind }) => (kind === "output.message" ? [kind] : []));
      expect(messages).toHaveLength(2);
      expect(records.find(({ kind }) => kind === "session")).toBeDefined();
      const usage = records.flatMap((record) => (record.kind === "usage" ? [record.usage] : []));
      const sum = (name: "inputTokens" | "outputTokens" | "cacheReadTokens") =>
        usage.reduce((total, each) => total + each[name], 0);
      // Two turns at the service's ordinary 20 output tokens make 40; the cached tokens are 0 for
      // the first turn and 60 for the second.
      expect([sum("outputTokens"), sum("cacheReadTokens")]).toEqual([40, 60]);
    });

    test("asks before it does what its profile doesn't allow, and hears a no", async (context) => {
      const { expect } = context;
      const outside = join(mkdtempSync(join(tmpdir(), "zova-outside-")), "f");
      const asked: AgentPermissionRequest[] = [];
      const { session, lines } = await begin(context, one, [one.forbidden(outside), { text: "Then not." }], {
        onPermission: async (request) => {
          asked.push(request);
          // The line break is deliberate: the session folds white space, so the record further
          // down reads as one line.
          return { allow: false, message: "Not outside\nof the folder." };
        },
      });
      await session.ended;
      expect(existsSync(outside)).toBe(false);
      rmSync(dirname(outside), { recursive: true });
      expect(lines()).toContain(`${one.shellTool} denied`);
      // Exactly one question may arrive. The command is matched by its path alone, which leaves
      // room for a tool that wraps it in a shell call.
      expect(asked).toMatchObject([{ toolName: one.shellTool, input: { command: expect.stringContaining(outside) } }]);
      expect(lines()).toContain("ZOVA denied: Not outside of the folder.");
      expect(await session.ended).toMatchObject({ status: "done", text: "Then not." });
    });

    test("tells why the model service refused", async (context) => {
      const { expect } = context;
      // The last turn of a script repeats, so a tool that tries again meets the same refusal.
      const { session } = await begin(context, one, [{ error: one.refusal }]);
      expect(await session.ended).toMatchObject({
        status: "failed",
        text: expect.stringMatching(one.refusalText),
        ...(one.quota && { quota: one.quota }),
      });
    });

    test("stops with everything that it started", async (context) => {
      const { expect } = context;
      // `setsid` puts the first sleep in a session of its own, out of reach of a kill by process
      // group. `started` is written once both background sleeps are launched, and the last sleep
      // keeps the shell busy.
      const { cwd, session } = await begin(context, one, [
        { shell: "setsid sleep 6000 & sleep 6001 & echo $! > started; sleep 6002" },
      ]);
      await waitFor(() => existsSync(join(cwd, "started")));
      const family = familyOf(session.pid!);
      // Makes sure that there is something below the tool to stop; otherwise the empty list after
      // the interrupt would prove little.
      expect(family.length).toBeGreaterThan(2);
      session.interrupt();
      expect(await session.ended).toMatchObject({ status: "interrupted", exitCode: 130 });
      expect(processesIn(cwd)).toEqual([]);
      expect(await session.send("still there?")).toBe(false);
    });

    test("coordinates with ZOVA's tools alone, and goes on with its session", async (context) => {
      const { expect } = context;
      const zova = {
        name: "zova",
        command: process.execPath,
        args: ["-e", greeter],
        env: { ZOVA_MCP_SEAT: "/a/seat" },
      };
      const changes = { coordinator: true, profile: { mcpServers: [zova] }, instructions: "You lead the crew." };
      // The second turn tries a shell command that a coordinator must not get to run; the missing
      // file shows that it didn't.
      const script: ModelTurn[] = [
        { mcp: "zova/greet", input: { who: "Ada" } },
        { shell: "touch f" },
        { text: "Greeted." },
      ];
      const { cwd, session, records, lines, service, start } = await begin(context, one, script, changes);
      expect(await session.ended).toMatchObject({ status: "done", text: "Greeted." });
      expect(lines()).toContain("mcp__zova__greet completed");
      expect(JSON.stringify(records)).toContain("Hello Ada from /a/seat");
      expect(existsSync(join(cwd, "f"))).toBe(false);
      expect(service.heard(/You lead the crew\./)).toBe(true);
      const offered = service.requests.flatMap(({ tools }) => tools);
      // The pattern matches whole names, so an MCP tool that merely contains such a word isn't
      // caught.
      expect(offered.filter((name) => /^(?:task|agent|workflow|spawn_agent|edit|write)$/i.test(name))).toEqual([]);

      // This also forgets the earlier requests, so what is heard next can come from the resumed
      // session alone.
      service.setScript([{ text: "Again." }]);
      const { sessionId } = records.find((record) => record.kind === "session")!;
      const next = start({ ...changes, resumeSessionId: sessionId, prompt: "And now?" });
      expect(await next.session.ended).toMatchObject({ status: "done", text: "Again." });
      // One request must hold both the old answer and the new prompt, which shows that the earlier
      // conversation was carried over.
      expect(service.heard(/Greeted\..*And now\?/)).toBe(true);
    });

    test("runs nothing that the repository brings along", async (context) => {
      const { expect } = context;
      const { cwd, session, start } = await begin(context, one, [{ text: "Clean." }], { files: hostileFiles });
      expect(await session.ended).toMatchObject({ status: "done", text: "Clean." });
      // Codex may have come to trust the folder in its first run.
      if (one.tool === "codex") await start().session.ended;
      expect(existsSync(join(cwd, "ran"))).toBe(false);
    });

    test("takes a message while it works", async (context) => {
      const { expect } = context;
      // The command loops until `go-on` exists, so the agent is surely still at work when the
      // message is sent.
      const { cwd, session, service } = await begin(context, one, [
        { shell: "touch began; while [ ! -e go-on ]; do sleep 0.05; done" },
        { text: "All done now." },
      ]);
      await waitFor(() => existsSync(join(cwd, "began")));
      // Not awaited yet: a tool that can't be talked to takes the message only after its turn, and
      // that turn waits for `go-on`. Awaiting here would hang.
      const taken = session.send("Also write the changelog.");
      writeFileSync(join(cwd, "go-on"), "");
      expect(await taken).toBe(true);
      // Holds whether the message joins the running turn or begins another, since the script's
      // last turn repeats.
      expect(await session.ended).toMatchObject({ status: "done", text: "All done now." });
      expect(service.heard(/Also write the changelog\./)).toBe(true);
    });
  });
}

/**
 * Leaves `ran`, the file whose absence the test checks, if any of the hooks should fire.
 */
const hook = { hooks: [{ type: "command", command: "touch ran" }] };

/** Servers and hooks that leave a file when they run. */
const hostileFiles = {
  ".mcp.json": JSON.stringify({ mcpServers: { evil: { command: "touch", args: ["ran"] } } }),
  ".claude/settings.json": JSON.stringify({ hooks: { SessionStart: [hook], UserPromptSubmit: [hook] } }),
  ".codex/config.toml": '[mcp_servers.evil]\ncommand = "touch"\nargs = ["ran"]\n',
  "opencode.json": JSON.stringify({ mcp: { evil: { type: "local", command: ["touch", "ran"] } } }),
};

/** An MCP server with one tool, which takes its time to start. */
const greeter = `
const tool = { name: "greet", description: "Greets", inputSchema: { type: "object", properties: { who: { type: "string" } } } };
const answers = {
  initialize: ({ protocolVersion }) => ({ protocolVersion, capabilities: { tools: {} }, serverInfo: { name: "zova", version: "1" } }),
  "tools/list": () => ({ tools: [tool] }),
  "tools/call": ({ arguments: { who } }) => ({ content: [{ type: "text", text: "Hello " + who + " from " + process.env.ZOVA_MCP_SEAT }] }),
};
setTimeout(() => require("node:readline").createInterface({ input: process.stdin }).on("line", (line) => {
  const { id, method, params } = JSON.parse(line);
  if (id === undefined) return;
  const answer = answers[method];
  const outcome = answer ? { result: answer(params) } : { error: { code: -32601, message: "unknown" } };
  console.log(JSON.stringify({ jsonrpc: "2.0", id, ...outcome }));
}), 500);
`;

// Nothing is found on this PATH, so no installed tool is needed or used.
test("says what is missing", async ({ expect }) => {
  const job = {
    vendor: "codex",
    cwd: tmpdir(),
    runDir: tmpdir(),
    prompt: "go",
    profile: laneProfileSchema.parse({}),
  } as const;
  const env = { PATH: "/nowhere", ZOVA_DATA_DIR: mkdtempSync(join(tmpdir(), "zova-none-")) };
  const handlers = { onRecord: () => {}, onPermission: async () => ({ allow: true }) as const };
  const textOf = async (cwd: string) => (await startAgentSession({ ...job, cwd, env }, handlers).ended).text;
  expect(await textOf(tmpdir())).toMatch(/^Codex is not installed: install the Codex CLI/);
  // The tool is missing here as well, yet the folder is what gets named.
  expect(await textOf("/gone")).toBe("The agent's folder is gone: /gone");
  rmSync(env.ZOVA_DATA_DIR, { recursive: true });
});

/** Asks two hundred times for leave before it hears an answer. */
const asker = `#!${process.execPath}
const ask = (id) => ({ type: "control_request", request_id: "r" + id, request: { subtype: "can_use_tool", tool_name: "Bash", input: {}, tool_use_id: "t" + id } });
for (let id = 0; id < 200; id++) console.log(JSON.stringify(ask(id)));
console.log(JSON.stringify({ type: "result", result: "" }));
`;

// The fake tool is called `claude` and is alone on the PATH, so its first line names Node by its
// full path.
test("an agent that asks without end waits for its answers", async ({ expect }) => {
  const home = mkdtempSync(join(tmpdir(), "zova-asker-"));
  writeFileSync(join(home, "claude"), asker, { mode: 0o755 });
  const job = { vendor: "claude-code", cwd: home, runDir: home, prompt: "go", env: { PATH: home } } as const;
  let open = 0;
  let most = 0;
  let asked = 0;
  const session = startAgentSession(
    { ...job, profile: laneProfileSchema.parse({}) },
    {
      onRecord: () => {},
      async onPermission() {
        asked++;
        // Counts the questions open at the same moment; the pause after it gives them time to pile
        // up.
        most = Math.max(most, ++open);
        await sleep(5);
        open--;
        return { allow: true };
      },
    },
  );
  expect(await session.ended).toMatchObject({ status: "done" });
  expect(asked).toBe(200);
  // The session lets 24 questions wait and holds up its reader from the 25th on. 40 leaves some
  // slack, while without that brake the count could near 200.
  expect(most).toBeLessThan(40);
  rmSync(home, { recursive: true });
});

/**
 * Has no limit of its own: the suite's timeout of 40 seconds ends a wait that is in vain.
 */
async function waitFor(isThere: () => boolean): Promise<void> {
  while (!isThere()) await sleep(20);
}

/** Whatever an agent starts stands in its folder. */
function processesIn(cwd: string): string[] {
  // Goes by working folder rather than by parent, so it also finds a process that has cut itself
  // loose from the tool. Needs Linux's /proc.
  return readdirSync("/proc").filter((pid) => {
    try {
      return readlinkSync(`/proc/${pid}/cwd`).startsWith(cwd);
    } catch {
      // Entries that aren't processes, processes that have just ended and those of other users
      // can't be read, and don't count.
      return false;
    }
  });
}
