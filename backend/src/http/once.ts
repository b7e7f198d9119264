import { type OperationName, operations } from "@zova/client/operations";
import type { Operation } from "@zova/client/operations/operation";
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import { digestOf } from "../digest-of.ts";
import type { Call } from "./call.ts";
import { refuse } from "./refusal.ts";

/**
 * Does the work once for each request key. A caller that lost the answer sends the same request again
 * and gets the first answer, also after a restart.
 */
export function once<Name extends OperationName, Answer>(call: Call<Name>, work: () => Answer): Answer {
  const { store, name, principal } = call;
  const row: Operation = operations[name];
  const { [row.key ?? ""]: key, ...request } = call.input as Record<string, unknown>;
  return store.write(() => {
    if (typeof key !== "string") return work();
    const scope = `${name} ${principal.kind === "job" ? principal.jobId : principal.kind}`;
    const digest = digestOf(canonicalJson(request));
    const first = store.get<{ digest: string; answer: string }>(
      "SELECT digest, answer FROM idempotency WHERE scope = ? AND key = ?",
      [scope, key],
    );
    if (first?.digest === digest) return JSON.parse(first.answer);
    if (first) refuse(409, "idempotency.conflict", "This request key was already used for another request.");
    const answer = work();
    store.insert("idempotency", { scope, key, digest, answer: JSON.stringify(answer), created_at: store.now() });
    return answer;
  });
}
