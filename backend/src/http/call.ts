import type { OperationName, Operations } from "@zova/client/operations";
import type { HandlerAnswer, HandlerInput } from "@zova/client/operations/operation";
import type { Store } from "../storage/store.ts";
import type { Principal } from "./authenticate.ts";

/** One request, checked: its input has the row's form, and its sender may ask this about these records. */
export interface Call<Name extends OperationName = OperationName> {
  name: Name;
  input: HandlerInput<Operations[Name]>;
  principal: Principal;
  store: Store;
  /** Aborted when nobody waits for the answer any more, or when the brain stops. */
  signal: AbortSignal;
}

type Answer<Name extends OperationName> = HandlerAnswer<Operations[Name]>;

export type Handlers<Name extends OperationName = OperationName> = {
  [N in Name]: (call: Call<N>) => Answer<N> | Promise<Answer<N>>;
};
