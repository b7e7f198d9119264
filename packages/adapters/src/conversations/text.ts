import type { Conversation } from "../conversation.ts";

/** A tool that prints its answer as plain text. */
export function listenToText(): Conversation {
  let hasBegun = false;
  return {
    readOutput(line) {
      const kind = hasBegun ? "output" : "output.message";
      hasBegun = true;
      return [{ kind, content: `${line}\n` }];
    },
    readExit: (exitCode) => (exitCode === 0 ? [{ kind: "turn" }] : []),
  };
}
