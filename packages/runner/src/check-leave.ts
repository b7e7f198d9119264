import { once } from "node:events";
import type { HarnessCheck } from "@zova/contracts/workflow/check";
import { askPermission } from "./ask-permission.ts";

/** Checks that another agent wrote are commands like any other: each needs leave, once for all tries. */
export async function requireLeave(
  checks: readonly HarnessCheck[],
  question: Omit<Parameters<typeof askPermission>[0], "request">,
): Promise<void> {
  const { signal } = question;
  if (signal.aborted) return;
  const asked = checks.map(async ({ name, command, args = [] }) => {
    const input = { command: [command, ...args].join(" ") };
    const request = { toolName: "Check", input, reason: "Check the agent's work with this command" };
    const answer = await askPermission({ ...question, request });
    if (!answer.allow && !signal.aborted) throw new Error(`The check “${name}” may not run: ${answer.message}`);
  });
  // A job that is stopped meanwhile doesn't wait for an answer.
  await Promise.race([Promise.all(asked), once(signal, "abort")]);
}
