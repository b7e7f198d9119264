import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { AgentJob } from "./agent-session.ts";
import { compileClaude } from "./compilers/claude.ts";
import { compileCodex } from "./compilers/codex.ts";
import { compileCursor } from "./compilers/cursor.ts";
import { compileFake } from "./compilers/fake.ts";
import { compileKiro } from "./compilers/kiro.ts";
import { compileOpencode } from "./compilers/opencode.ts";
import type { Conversation, ToolLink } from "./conversation.ts";
import { talkToClaude } from "./conversations/claude.ts";
import { talkToCodex } from "./conversations/codex.ts";
import { listenToCursor } from "./conversations/cursor.ts";
import { talkToOpencode } from "./conversations/opencode.ts";
import { listenToText } from "./conversations/text.ts";
import type { Launch } from "./launch.ts";

export interface AgentTool {
  compile(job: AgentJob): Launch;
  converse(job: AgentJob, link: ToolLink): Conversation;
}

/** How each vendor's tool is started and understood. */
export const agentTools: Record<VendorId, AgentTool> = {
  "claude-code": { compile: compileClaude, converse: talkToClaude },
  codex: { compile: compileCodex, converse: talkToCodex },
  cursor: { compile: compileCursor, converse: listenToCursor },
  opencode: { compile: compileOpencode, converse: talkToOpencode },
  kiro: { compile: compileKiro, converse: listenToText },
  fake: { compile: compileFake, converse: listenToText },
};
