/*
 * Holds one record per agent vendor with its seats, launch commands, guards, sign-in checks,
 * credentials and models. The record is typed by VendorId, so a new id doesn't compile until it
 * has a row, and each row repeats its key as id; the two must agree. Claude Code and Codex
 * describe session drivers of their own, while the other four share NO_SESSION_CAPABILITY. The
 * fake vendor is marked dev-test and has no coordinator seat. Model lists go through modelPolicy,
 * which derives the known ids from the tier map, so the two can't drift apart.
 */
import { frozen } from "../base/frozen.ts";
import { CrewRole } from "../roles/crew-role.ts";
import { NO_SESSION_CAPABILITY } from "./session-driver.ts";
import type { VendorEntry, VendorModelPolicy } from "./vendor-entry.ts";
import type { VendorId } from "./vendor-id.ts";

/**
 * Used twice in Cursor's readiness: bare as installCommand, and between backticks within
 * installHint, so that the command and the advice stay the same. The f flag makes curl fail on an
 * HTTP error without passing the error page to bash, and S still prints the error although s
 * silences the rest. The row's candidate lists differ on purpose of use: "cursor" counts towards
 * being installed, but it is not among the commands for launching or for the sign-in check.
 */
const cursorInstall = "curl https://cursor.com/install -fsS | bash";
/**
 * Shared by installCommand and installHint of the OpenCode row. The L flag lets curl follow
 * redirects; without it a redirected address would hand bash no script. The row's login hint
 * contains {bin}, as do those of Cursor and Kiro, so it is a template to be filled in before it is
 * shown, whereas loginCommand names the program outright.
 */
const opencodeInstall = "curl -fsSL https://opencode.ai/install | bash";
/**
 * Shared by installCommand and installHint of the Kiro row. That hint and the login hint also name
 * KIRO_API_KEY as the other way to sign in, and the same name stands in envKeys and ownedKeys. If
 * the variable is renamed, the texts and both key lists have to change together. In each row,
 * ownedKeys is a subset of envKeys: Claude Code lists three variables but owns one, and Kiro owns
 * the one it lists.
 */
const kiroInstall = "curl -fsSL https://cli.kiro.dev/install | bash";

/**
 * Stands outside the registry because the OpenCode row needs it twice: as the tier map and,
 * through its keys, as readOnlyIds. All ten ids are thus both known and listed there, and a model
 * added here joins both lists at once. The ids carry the "opencode/" prefix to suit the row's
 * provider-qualified idShape. Their order matters, since it becomes the display order. The const
 * assertion keeps the tiers as exact words; widened to string, they would no longer fit the
 * policy's type.
 */
const opencodeModelTiers = {
  "opencode/beam-free": "frontier",
  "opencode/deepseek-v4.1-flash-free": "standard",
  "opencode/mimo-v2.6-flash-free": "economy",
  "opencode/glm-5.3-flash-free": "standard",
  "opencode/longcat-2.5-preview-free": "economy",
  "opencode/nemotron-3-ultra-free": "standard",
  "opencode/big-pickle": "economy",
  "opencode/minimax-m3.1-flash-free": "economy",
  "opencode/nemotron-3.5-lightning-free": "economy",
  "opencode/nemotron-3.5-super-vl-free": "economy",
} as const;

/** The models in display order, each with its tier. */
function modelPolicy(
  modelTiers: VendorModelPolicy["modelTiers"],
  policy: Omit<VendorModelPolicy, "known" | "modelTiers">,
): VendorModelPolicy {
  // Object.keys returns string keys in the order they were written, so { fable, opus, sonnet,
  // haiku } becomes a known list in that same order. A key that looks like a whole number, such as
  // "7", would break this, because JavaScript moves such keys to the front. The policy is spread
  // last, and its type leaves out known and modelTiers so that it doesn't replace the derived
  // values. Per-model settings aren't derived: Codex's modelEffortLevels repeats its seven ids by
  // hand, so a model added to its tiers needs a look there too.
  return { known: Object.keys(modelTiers), modelTiers, ...policy };
}

/** The agent vendors, one row each. */
export const VENDOR_REGISTRY: Readonly<Record<VendorId, Readonly<VendorEntry>>> = frozen({
  "claude-code": {
    id: "claude-code",
    displayName: "Claude Code",
    shortLabel: "Claude",
    iconKey: "claude-code",
    provider: "anthropic",
    visibility: "public",
    cost: 0.9,
    authority: {
      supportedRoles: CrewRole.options,
      coordinatorSeat: true,
      dispatchable: true,
      delegatable: true,
      fleetSizeable: true,
      evaluator: true,
      planner: true,
      terminalTakeover: true,
      tier1: true,
    },
    roleAffinity: {
      orchestrator: 0.9,
      architect: 0.92,
      implementer: 0.9,
      reviewer: 0.8,
      qa: 0.7,
      scout: 0.5,
      docs: 0.88,
    },
    session: {
      driver: "claude-sdk",
      canSend: false,
      canInterrupt: true,
      canResume: true,
      persistsSessionHandle: true,
    },
    execution: {
      modes: ["one-shot", "interactive", "background"],
      commandCandidates: ["claude"],
      runtimeRequirement: null,
      compiler: "claude",
      guards: {
        strictMcpConfigFlag: true,
        launchEnv: [],
        wideningFlags: [],
        nativeFanOut: {
          mechanism: "the `Task` tool (spawns a sub-agent in-session)",
          suppression: {
            state: "enforced",
            detail:
              "The profile compiler adds `Task` to the disallowed tools of every Claude lane, coordinator and worker alike, on the command line and in the SDK, and a denial beats an allowance. The coordinator's allowed tools are exactly the governed MCP tools, and a check at launch refuses a profile that widens them again. Governed fan-out goes through `mcp__zova__dispatch`.",
          },
        },
        foreignHookReplay: {
          sources: [],
          containment: {
            state: "none",
            detail:
              "Claude Code runs no other tool's hooks: its `hooks.json` files belong to its own plugins. The exposure runs the other way, since Cursor executes the Claude settings file that ZOVA's Claude lane writes nearby, so ZOVA keeps its own Claude settings free of hooks.",
          },
        },
      },
    },
    readiness: {
      installedCandidates: ["claude"],
      authCandidates: ["claude"],
      authArgs: ["auth", "status", "--json"],
      versionArgs: ["--version"],
      loginHint:
        "log into Claude Code first: run `claude` and sign in (or `claude auth login`; API-key alternative: set ANTHROPIC_API_KEY)",
      installHint: "install the Claude Code CLI (`npm i -g @anthropic-ai/claude-code`), then run `claude` and sign in",
      installCommand: "npm i -g @anthropic-ai/claude-code",
      loginCommand: "claude auth login",
      connectKind: "account",
    },
    credentials: {
      envKeys: ["ANTHROPIC_API_KEY", "ANTHROPIC_BASE_URL", "CLAUDE_CONFIG_DIR"],
      ownedKeys: ["ANTHROPIC_API_KEY"],
      forwardToRunner: true,
    },
    models: modelPolicy(
      { fable: "frontier", opus: "frontier", sonnet: "standard", haiku: "economy" },
      {
        allowCustom: true,
        effortLevels: ["low", "medium", "high"],
        idShape: null,
      },
    ),
  },
  codex: {
    id: "codex",
    displayName: "Codex",
    shortLabel: "Codex",
    iconKey: "codex",
    provider: "openai",
    visibility: "public",
    cost: 0.8,
    authority: {
      supportedRoles: CrewRole.options,
      coordinatorSeat: true,
      dispatchable: true,
      delegatable: true,
      fleetSizeable: true,
      evaluator: true,
      planner: true,
      terminalTakeover: true,
      tier1: true,
    },
    roleAffinity: {
      orchestrator: 0.85,
      architect: 0.75,
      implementer: 0.9,
      reviewer: 0.8,
      qa: 0.88,
      scout: 0.55,
      docs: 0.6,
    },
    session: {
      driver: "codex-app-server",
      canSend: true,
      canInterrupt: true,
      canResume: false,
      persistsSessionHandle: false,
    },
    execution: {
      modes: ["one-shot", "interactive", "background"],
      commandCandidates: ["codex"],
      runtimeRequirement: null,
      compiler: "codex",
      guards: {
        strictMcpConfigFlag: false,
        launchEnv: [
          {
            name: "CODEX_HOME",
            purpose:
              "Gives Codex a home of its own under ZOVA's directory, so that its configuration, sessions and rollouts never touch your `~/.codex`.",
          },
        ],
        wideningFlags: [
          "--oss",
          "--local-provider",
          "--profile",
          "-p",
          "--enable",
          "--dangerously-bypass-approvals-and-sandbox",
          "--dangerously-bypass-hook-trust",
          "--remote",
          "--remote-auth-token-env",
          "--search",
        ],
        nativeFanOut: {
          mechanism: "features.multi_agent / features.multi_agent_v2 (default ON)",
          suppression: {
            state: "declared",
            detail:
              'Every run, on both transports, passes "-c features.multi_agent=false" and "-c features.multi_agent_v2=false", and a Codex coordinator profile without `features.multi_agent: false` is refused at launch. It stays declared because Codex 0.145 reports a multi-agent mode on explicit request for every thread, with or without these overrides; the capability preflight names what remains exposed.',
          },
        },
        foreignHookReplay: {
          sources: [],
          containment: {
            state: "none",
            detail:
              "Codex's only hooks are in `hooks.json` under `CODEX_HOME`, which ZOVA owns, so that MCP servers, plugins, hooks, profiles and feature switches all resolve empty. Other tools' paths are reached only by Codex's migration command, which ZOVA never runs.",
          },
        },
      },
    },
    readiness: {
      installedCandidates: ["codex"],
      authCandidates: ["codex"],
      authArgs: ["login", "status"],
      versionArgs: ["--version"],
      loginHint: "log into Codex first: `codex login`",
      installHint: "install the Codex CLI (`npm i -g @openai/codex` or `brew install codex`), then `codex login`",
      installCommand: "npm i -g @openai/codex",
      loginCommand: "codex login",
      connectKind: "account",
    },
    credentials: {
      envKeys: ["OPENAI_API_KEY", "OPENAI_BASE_URL"],
      ownedKeys: ["OPENAI_API_KEY"],
      forwardToRunner: true,
    },
    models: modelPolicy(
      {
        "gpt-6-astra": "frontier",
        "gpt-5.6-sol": "frontier",
        "gpt-5.6-terra": "standard",
        "gpt-5.6-luna": "economy",
        "gpt-5.5": "frontier",
        "gpt-5.4": "standard",
        "gpt-5.4-mini": "economy",
      },
      {
        allowCustom: true,
        effortLevels: ["low", "medium", "high", "xhigh", "max"],
        modelEffortLevels: {
          "gpt-6-astra": ["low", "medium", "high", "xhigh", "max"],
          "gpt-5.6-sol": ["low", "medium", "high", "xhigh", "max"],
          "gpt-5.6-terra": ["low", "medium", "high", "xhigh", "max"],
          "gpt-5.6-luna": ["low", "medium", "high", "xhigh"],
          "gpt-5.5": ["low", "medium", "high", "xhigh"],
          "gpt-5.4": ["low", "medium", "high", "xhigh"],
          "gpt-5.4-mini": ["low", "medium", "high"],
        },
        idShape: null,
      },
    ),
  },
  cursor: {
    id: "cursor",
    displayName: "Cursor",
    shortLabel: "Cursor",
    iconKey: "cursor",
    provider: "cursor",
    visibility: "public",
    cost: 0.4,
    authority: {
      supportedRoles: CrewRole.options,
      coordinatorSeat: true,
      dispatchable: true,
      delegatable: true,
      fleetSizeable: true,
      evaluator: false,
      planner: false,
      terminalTakeover: true,
      tier1: true,
    },
    roleAffinity: { architect: 0.72, reviewer: 0.78, qa: 0.7, scout: 0.8 },
    session: NO_SESSION_CAPABILITY,
    execution: {
      modes: ["one-shot", "background"],
      commandCandidates: ["cursor-agent", "agent"],
      runtimeRequirement: null,
      compiler: "cursor",
      guards: {
        strictMcpConfigFlag: false,
        launchEnv: [],
        wideningFlags: [
          "-f",
          "--force",
          "--yolo",
          "--auto-review",
          "--approve-mcps",
          "--plugin-dir",
          "-w",
          "--worktree",
          "--worktree-base",
          "--disable-project-configs",
          "-e",
          "--endpoint",
          "--agent-endpoint",
          "--base-url",
          "--auth-token",
          "--api-key",
          "-H",
          "--header",
          "-k",
          "--insecure",
          "--http-version",
        ],
        nativeFanOut: {
          mechanism: "the `Task` tool (native subagents, write-capable)",
          suppression: {
            state: "enforced",
            detail:
              "A `preToolUse` hook that matches `Task` in the run's own `.cursor/hooks.json` fails closed. Proven in a live run: the call is blocked, no sub-agent starts, and a `Read` in the same turn is unaffected.",
          },
        },
        foreignHookReplay: {
          sources: [".claude/settings.json", ".claude/settings.local.json", "~/.claude/settings.json"],
          containment: {
            state: "partial",
            detail:
              "ZOVA writes both project paths on every run, each a neutral document without hooks, which closes the half that a repository supplies. The user's global file can't be closed: Cursor always loads it, offers no switch, and moving the home directory would also move Cursor's credentials. \"--disable-project-configs\" would drop ZOVA's own `.cursor/` guard files too, so it stays refused. Cursor's preflight reports what remains exposed.",
          },
        },
      },
    },
    readiness: {
      installedCandidates: ["agent", "cursor-agent", "cursor"],
      authCandidates: ["cursor-agent", "agent"],
      authArgs: ["status"],
      versionArgs: ["--version"],
      loginHint: "log into Cursor first: `{bin} login`",
      installHint: `install the Cursor agent CLI (\`${cursorInstall}\`), then \`cursor-agent login\``,
      installCommand: cursorInstall,
      loginCommand: "cursor-agent login",
      connectKind: "account",
    },
    credentials: { envKeys: ["CURSOR_API_KEY"], ownedKeys: ["CURSOR_API_KEY"], forwardToRunner: true },
    models: modelPolicy(
      {
        auto: "standard",
        "gpt-5.6-sol-high": "frontier",
        "claude-opus-5-thinking-high": "frontier",
        "claude-fable-5-thinking-high": "frontier",
        "kimi-k3-high": "standard",
        "cursor-grok-4.5-high": "standard",
        "composer-2.5": "economy",
      },
      {
        allowCustom: true,
        effortLevels: [],
        idShape: null,
      },
    ),
  },
  opencode: {
    id: "opencode",
    displayName: "OpenCode",
    shortLabel: "OpenCode",
    iconKey: "opencode",
    provider: "opencode",
    visibility: "public",
    cost: 0.3,
    authority: {
      supportedRoles: CrewRole.options,
      coordinatorSeat: true,
      dispatchable: true,
      delegatable: true,
      fleetSizeable: true,
      evaluator: false,
      planner: false,
      terminalTakeover: true,
      tier1: false,
    },
    roleAffinity: { scout: 0.75 },
    session: NO_SESSION_CAPABILITY,
    execution: {
      modes: ["one-shot", "background"],
      commandCandidates: ["opencode"],
      runtimeRequirement: null,
      compiler: "opencode",
      guards: {
        strictMcpConfigFlag: false,
        launchEnv: [
          {
            name: "OPENCODE_DISABLE_PROJECT_CONFIG",
            purpose:
              "Keeps the workspace's own OpenCode configuration and agent files from loading, so that a repository under review can't widen shell access again.",
          },
          {
            name: "OPENCODE_CONFIG",
            purpose: "Names ZOVA's guard configuration file outright instead of leaving it to discovery.",
          },
          {
            name: "OPENCODE_CONFIG_CONTENT",
            purpose:
              "Carries the same deny table inline, loaded above project configuration, so that containment doesn't rest on one lever alone.",
          },
          {
            name: "OPENCODE_PERMISSION",
            purpose:
              "Has the last word on permissions, merged key by key; ZOVA sets it so that no one else holds the strongest lever.",
          },
          {
            name: "XDG_CONFIG_HOME",
            purpose:
              "Points at the guard directory, the one lever that takes your own ambient configuration out of the merge.",
          },
        ],
        wideningFlags: [
          "--auto",
          "--share",
          "--attach",
          "--agent",
          "--port",
          "--hostname",
          "--cors",
          "--mdns",
          "--mdns-domain",
        ],
        nativeFanOut: {
          mechanism: "the `task` tool (spawns a sub-agent)",
          suppression: {
            state: "declared",
            detail:
              "The guard configuration denies `task` by name on all three levers: the file, `OPENCODE_CONFIG_CONTENT` and `OPENCODE_PERMISSION`. That the denial resolves is proven; that it holds when the tool is called is not yet.",
          },
        },
        foreignHookReplay: {
          sources: [],
          containment: {
            state: "none",
            detail:
              "OpenCode has no path to other tools' hooks. What it can execute itself, its plugins, is dropped by `--pure` on every governed run, with `XDG_CONFIG_HOME` redirected and project configuration off on top. The foreign files that it reads are instructions, not hooks.",
          },
        },
      },
    },
    readiness: {
      installedCandidates: ["opencode"],
      authCandidates: ["opencode"],
      authArgs: ["auth", "list"],
      versionArgs: ["--version"],
      loginHint: "log into OpenCode first: `{bin} auth login`",
      installHint: `install OpenCode (\`${opencodeInstall}\`), then \`opencode auth login\``,
      installCommand: opencodeInstall,
      loginCommand: "opencode auth login",
      connectKind: "account",
    },
    credentials: { envKeys: [], ownedKeys: [], forwardToRunner: false },
    models: modelPolicy(opencodeModelTiers, {
      allowCustom: true,
      effortLevels: [],
      readOnlyIds: Object.keys(opencodeModelTiers),
      idShape: "provider-qualified",
    }),
  },
  kiro: {
    id: "kiro",
    displayName: "Kiro",
    shortLabel: "Kiro",
    iconKey: "kiro",
    provider: "kiro",
    visibility: "public",
    cost: 0.45,
    authority: {
      supportedRoles: CrewRole.options,
      coordinatorSeat: true,
      dispatchable: true,
      delegatable: true,
      fleetSizeable: true,
      evaluator: false,
      planner: false,
      terminalTakeover: false,
      tier1: false,
    },
    roleAffinity: { implementer: 0.55, reviewer: 0.6, qa: 0.55, scout: 0.6 },
    session: NO_SESSION_CAPABILITY,
    execution: {
      modes: ["one-shot", "background"],
      commandCandidates: ["kiro-cli"],
      runtimeRequirement: null,
      compiler: "kiro",
      guards: {
        strictMcpConfigFlag: false,
        launchEnv: [
          {
            name: "KIRO_HOME",
            purpose:
              "Moves `~/.kiro` to a directory of the run's own that holds only the agent ZOVA writes, so that your global agents, MCP servers, steering, hooks and settings can't attach to a governed run; your sign-in survives the move.",
          },
        ],
        wideningFlags: [
          "-a",
          "--trust-all-tools",
          "--trust-tools",
          "--agent",
          "--agent-engine",
          "--v2",
          "--v3",
          "--classic",
          "--legacy-ui",
          "--mode",
          "--cloud",
          "--resume-picker",
        ],
        nativeFanOut: {
          mechanism: "the `subagent` / `invoke_subagent` tool (and the deprecated `delegate`)",
          suppression: {
            state: "declared",
            detail:
              "Never listed among the tools or allowed tools of the agent that ZOVA writes, and a non-interactive Kiro run denies every tool outside its allowed ones. The denial of a sub-agent itself hasn't been observed in a live turn.",
          },
        },
        foreignHookReplay: {
          sources: [],
          containment: {
            state: "none",
            detail:
              "Kiro has no path to other tools' hooks. Its own workspace hooks (`.kiro/hooks/`), agents (`.kiro/agents/`) and MCP configuration (`.kiro/settings/mcp.json`) are refused outright: ZOVA doesn't launch Kiro in a directory that holds any of them, while an empty hooks or agents directory is admitted. `.kiro/steering/` and `AGENTS.md` are instructions.",
          },
        },
      },
    },
    readiness: {
      installedCandidates: ["kiro-cli"],
      authCandidates: ["kiro-cli"],
      authArgs: ["whoami"],
      versionArgs: ["--version"],
      loginHint:
        "sign into Kiro first: `{bin} login`, or export KIRO_API_KEY (headless runs need an API key on a paid plan)",
      installHint: `install the Kiro CLI (\`${kiroInstall}\`), then \`kiro-cli login\` or export KIRO_API_KEY`,
      installCommand: kiroInstall,
      loginCommand: "kiro-cli login",
      connectKind: "account",
    },
    credentials: { envKeys: ["KIRO_API_KEY"], ownedKeys: ["KIRO_API_KEY"], forwardToRunner: true },
    models: modelPolicy(
      { auto: "standard" },
      {
        allowCustom: true,
        effortLevels: [],
        idShape: null,
      },
    ),
  },
  fake: {
    id: "fake",
    displayName: "Fake Vendor (dev/test)",
    shortLabel: "Fake",
    iconKey: "fake",
    provider: "zova-fake",
    visibility: "dev-test",
    cost: 0.5,
    authority: {
      supportedRoles: CrewRole.options,
      coordinatorSeat: false,
      dispatchable: true,
      delegatable: true,
      fleetSizeable: true,
      evaluator: false,
      planner: false,
      terminalTakeover: false,
      tier1: false,
    },
    roleAffinity: {
      orchestrator: 0.5,
      architect: 0.5,
      implementer: 0.5,
      reviewer: 0.5,
      qa: 0.5,
      scout: 0.5,
      docs: 0.5,
    },
    session: NO_SESSION_CAPABILITY,
    execution: {
      modes: ["one-shot", "background"],
      commandCandidates: ["zova-fake-vendor"],
      runtimeRequirement: null,
      compiler: "passthrough",
      guards: {
        strictMcpConfigFlag: false,
        launchEnv: [],
        wideningFlags: [],
        nativeFanOut: {
          mechanism: null,
          suppression: {
            state: "none",
            detail: "There is no child process: the fake lane's adapter performs the whole run itself.",
          },
        },
        foreignHookReplay: {
          sources: [],
          containment: { state: "none", detail: "There is no child process, so no hook file is read." },
        },
      },
    },
    readiness: {
      installedCandidates: [],
      authCandidates: [],
      authArgs: [],
      versionArgs: [],
      loginHint: "the dev/test fake vendor never authenticates",
      installHint: "set ZOVA_FAKE_VENDOR=1 to register the dev/test fake lane; there is no binary to install",
      connectKind: "local-runtime",
    },
    credentials: { envKeys: [], ownedKeys: [], forwardToRunner: false },
    models: modelPolicy(
      { "fake-model-1": "frontier", "fake-model-2": "economy" },
      {
        allowCustom: false,
        effortLevels: [],
        idShape: null,
      },
    ),
  },
});
