/*
 * Asks a vendor's tool which models it offers and brings each tool's reply into one shape. A table
 * leads from the vendor to its question; a vendor without an entry can't be asked. Each question
 * builds a command and an environment, hands them to askAgentTool with a callback that sees one
 * output line at a time, and maps what was found. An empty list counts as no answer, so a missing
 * tool, a silent one and one without models look the same to the caller.
 */
import { mkdirSync } from "node:fs";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { VendorModel } from "@zova/contracts/vendors/vendor-models";
import { agentEnvironment } from "./agent-environment.ts";
import { askAgentTool } from "./ask-agent-tool.ts";
import { codexHome } from "./compilers/codex.ts";
import { readJsonLine } from "./read-json-line.ts";

/** What a vendor's tool says of its models. */
export interface VendorModelAnswer {
  models: VendorModel[];
  /** What really runs when none is named. */
  defaultModel?: string;
  /** The one of `models` that stands for it. */
  defaultId?: string;
  /** The command that was asked. */
  probe: string;
}

type Ask = (env: NodeJS.ProcessEnv) => Promise<VendorModelAnswer | undefined>;

/** Asks the vendor's own tool, without a word to a model. Undefined when it can't be asked. */
export async function askVendorModels(
  vendor: VendorId,
  env: NodeJS.ProcessEnv,
): Promise<VendorModelAnswer | undefined> {
  const answer = await questions[vendor]?.(env);
  return answer && answer.models.length > 0 ? answer : undefined;
}

/**
 * Says only that a question exists for this vendor. The tool may still be missing, so
 * askVendorModels can answer undefined all the same.
 */
export function canAskVendorModels(vendor: VendorId): boolean {
  return Object.hasOwn(questions, vendor);
}

interface ClaudeModel {
  value: string;
  displayName: string;
  resolvedModel?: string;
  supportedEffortLevels?: string[];
}

interface CodexModel {
  model: string;
  displayName: string;
  hidden: boolean;
  isDefault: boolean;
  supportedReasoningEfforts: { reasoningEffort: string }[];
  defaultReasoningEffort: string;
}

const questions: Partial<Record<VendorId, Ask>> = {
  async "claude-code"(env) {
    const args = ["--strict-mcp-config", "-p", "--verbose", "--setting-sources=user"];
    const question = {
      file: "claude",
      args: [...args, "--input-format=stream-json", "--output-format=stream-json"],
      env: agentEnvironment("claude-code", env),
      records: [{ type: "control_request", request_id: "models", request: { subtype: "initialize" } }],
    };
    const all = await askAgentTool(question, (line) => {
      const record = readJsonLine(line) as { response?: { response?: { models?: ClaudeModel[] } } } | undefined;
      return record?.response?.response?.models;
    });
    // The entry `default` is an alias and is left out of the list. If it and `sonnet` both resolve
    // to `m-2`, defaultModel is `m-2` and defaultId is `sonnet`.
    const defaultModel = all?.find(({ value }) => value === "default")?.resolvedModel;
    return {
      models: (all ?? [])
        .filter(({ value }) => value !== "default")
        .map(({ value, displayName, supportedEffortLevels = [] }) => ({
          id: value,
          label: displayName,
          efforts: supportedEffortLevels,
        })),
      defaultModel,
      defaultId: all?.find(({ value, resolvedModel }) => value !== "default" && resolvedModel === defaultModel)?.value,
      probe: "claude",
    };
  },

  async codex(env) {
    const home = codexHome(env);
    // Made here because no job may have run yet. The mode applies to what is newly made; a folder
    // that exists keeps its rights.
    mkdirSync(home, { recursive: true, mode: 0o700 });
    const question = {
      file: "codex",
      args: ["app-server"],
      env: { ...agentEnvironment("codex", env), CODEX_HOME: home },
      records: [
        { id: "hello", method: "initialize", params: { clientInfo: { name: "zova", version: "1" } } },
        { method: "initialized" },
        { id: "models", method: "model/list", params: {} },
      ],
    };
    const all = await askAgentTool(question, (line) => {
      const answer = readJsonLine(line) as { id?: string; result?: { data: CodexModel[] } } | undefined;
      // The reply to `hello` passes through here too, so the id decides. A reply without a result
      // becomes an empty list, which ends the wait at once; undefined would go on reading.
      return answer?.id === "models" ? (answer.result?.data ?? []) : undefined;
    });
    const defaultModel = all?.find(({ isDefault }) => isDefault)?.model;
    return {
      models: (all ?? [])
        .filter(({ hidden }) => !hidden)
        .map(({ model, displayName, supportedReasoningEfforts, defaultReasoningEffort }) => ({
          id: model,
          label: displayName,
          efforts: supportedReasoningEfforts.map(({ reasoningEffort }) => reasoningEffort),
          defaultEffort: defaultReasoningEffort,
        })),
      defaultModel,
      defaultId: defaultModel,
      probe: "codex app-server",
    };
  },

  async opencode(env) {
    const models: VendorModel[] = [];
    const question = { file: "opencode", args: ["models", "--pure"], env: agentEnvironment("opencode", env) };
    // Collects on the side and never answers, so that reading goes on to the end of the output
    // instead of stopping at the first model. `scripted/m1` is taken; a line with a space or
    // without a slash is not.
    await askAgentTool(question, (line) => {
      if (/^[^\s/]+\/\S+$/.test(line)) models.push({ id: line, label: line, efforts: [] });
      return undefined;
    });
    return { models, probe: "opencode models" };
  },
};
