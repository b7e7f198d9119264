/*
 * Compiles jobs for the vendors and looks at the arguments, environment and files that come out,
 * without starting a tool. A helper completes each job from defaults and the case's changes. The
 * cases check that a key reaches only its own vendor, that text from outside doesn't turn into an
 * option, and that rights stay within the profile.
 */
import { laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { describe, expect, test } from "vitest";
import type { AgentJob } from "../agent-session.ts";
import { agentTools } from "../agent-tools.ts";

/**
 * The values name who may get them, so a case can compare values alone.
 */
const secrets = {
  ANTHROPIC_API_KEY: "for-claude",
  CODEX_API_KEY: "for-codex",
  CURSOR_API_KEY: "for-cursor",
  GITHUB_TOKEN: "for-nobody",
  ZOVA_API_TOKEN: "for-nobody",
  CLAUDE_CODE_ENTRYPOINT: "cli",
};
const env = {
  PATH: "/bin",
  HOME: "/nowhere",
  LANG: "C",
  ZOVA_DATA_DIR: "/nowhere/zova",
  ZOVA_FAKE_VENDOR: "1",
  ...secrets,
};

type Changes = Partial<Omit<AgentJob, "profile">> & { profile?: object };

function launchOf(vendor: VendorId, { profile, ...changes }: Changes = {}) {
  // The prompt looks like options on purpose: a compiler that let it stand among the real ones
  // would be noticed.
  const base = { vendor, cwd: "/repository", runDir: "/run/1", prompt: "-rf --yolo", env };
  const job = { ...base, profile: laneProfileSchema.parse(profile ?? {}), ...changes };
  const launch = agentTools[vendor].compile(job);
  // The result is dropped, since only a throw matters here. OpenCode's compiler doesn't read the
  // effort, for example, so a bad one shows up only when the conversation is made.
  agentTools[vendor].converse(job, { write: () => {}, emit: async () => {}, env: launch.env });
  return launch;
}

describe.each(VendorId.options)("%s", (vendor) => {
  test("gets no key but its own", () => {
    const given = Object.entries(launchOf(vendor).env).filter(([name]) => Object.hasOwn(secrets, name));
    const own = { "claude-code": "for-claude", codex: "for-codex", cursor: "for-cursor" }[vendor as string];
    expect(given.map(([, value]) => value)).toEqual(own ? [own] : []);
  });

  test("takes no option from outside", () => {
    if (vendor !== "fake") expect(() => launchOf(vendor, { profile: { model: "--yolo" } })).toThrow("guarded value");
    const { args } = launchOf(vendor);
    // What follows `--` is plain text to the tool, so the prompt may stand there. Without a `--`
    // the index is -1 and all arguments are searched.
    const end = args.indexOf("--");
    expect((end < 0 ? args : args.slice(0, end)).join(" ")).not.toContain("yolo");
  });
});

test("Kiro, which can't ask, runs commands only where all are allowed", () => {
  const toolsOf = (profile: object) => {
    const [agent] = launchOf("kiro", { profile }).files;
    return agent && "content" in agent && JSON.parse(agent.content).allowedTools;
  };
  expect(toolsOf({})).toEqual(["read", "write"]);
  expect(toolsOf({ permissionMode: "full-auto" })).toEqual(["read", "write", "shell"]);
});

test("arguments that widen what the agent may do go with their values", () => {
  const extraArgs = ["--strict-mcp-config=x", "-c", "model_verbosity=low", "--profile", "mine", "--enable=a", "--yolo"];
  const { args } = launchOf("codex", { profile: { extraArgs, rawConfig: { notify: ["sh"], model_verbosity: "low" } } });
  // Index 0 is `app-server`. The extra arguments follow as they were given, then the same setting
  // from rawConfig, now quoted as TOML.
  expect(args.slice(1, 5)).toEqual(["-c", "model_verbosity=low", "-c", 'model_verbosity="low"']);
  expect(args.join(" ")).not.toMatch(/mine|--enable|notify/);
});

test("a session and an effort are plain words", () => {
  expect(() => launchOf("claude-code", { resumeSessionId: "--print" })).toThrow("no readable id");
  expect(() => launchOf("opencode", { effort: "--auto" })).toThrow("is no reasoning effort");
});

test("the fake agent is only there when asked for", () => {
  expect(() => launchOf("fake", { env: {} })).toThrow("ZOVA_FAKE_VENDOR=1");
});
