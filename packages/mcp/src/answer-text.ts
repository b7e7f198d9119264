import { ZovaApiHttpError } from "@zova/client/api-error";
import { buildRefusal, renderRefusalLine } from "@zova/contracts/refusals/record";

const MOST_LENGTH = 60_000;

/** Without what is empty: each word of an answer costs the agent attention. */
export function answerText(answer: unknown): string {
  const text = typeof answer === "string" ? answer : (JSON.stringify(answer, withoutEmpty) ?? "Done.");
  return text.length > MOST_LENGTH ? `${text.slice(0, MOST_LENGTH)}\n… The rest was cut.` : text;
}

function withoutEmpty(_: string, value: unknown): unknown {
  return value === null || (Array.isArray(value) && value.length === 0) ? undefined : value;
}

export function refusalText(toolName: string, error: unknown): string {
  if (isOutage(error)) return "ZOVA's local service doesn't answer now. Try again in a moment.";
  if (!(error instanceof ZovaApiHttpError)) return (error as Error).message;
  const refusal = buildRefusal({
    rule: error.code ?? "internal",
    summary: error.message,
    surface: toolName,
    ...(error.retryable && { nextAction: { kind: "retry", after: "in a moment" } }),
  });
  return renderRefusalLine(refusal, "agent");
}

/** Such errors tell of sockets and signals, which helps no agent. */
function isOutage(error: unknown): boolean {
  const { name, cause } = error as Error;
  return cause !== undefined || name === "AbortError" || name === "TimeoutError";
}
