import type { z } from "zod";

/** Who may ask: the operator's programs, agents, both, or anybody on this machine. */
export type Access = "operator" | "agent" | "either" | "open";

/**
 * What an agent must hold besides its token. Never asked of the operator.
 * "lease": a live runner's lease. "job": the token of a running job.
 * "coordinator": the token of a job that leads others. "direct": of one that the operator's chat started itself.
 */
export type Need = "lease" | "job" | "coordinator" | "direct";

/** One row: the brain's route, its checks and the client's method all follow from it. */
export interface Operation<
  I extends z.ZodObject = z.ZodObject,
  A extends z.ZodType = z.ZodType,
  P extends readonly string[] = readonly string[],
  K extends string = string,
> {
  method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  /** Members of the input in the path are written ":name". */
  path: string;
  access: Access;
  needs?: Need;
  /** Leading arguments of the client's method, by input member; the others come in one last record. */
  args: P;
  input: I;
  answer: A;
  /** The method answers this member of the wire record. */
  pick?: K;
  /** The input member that makes a repeated request count once. The client fills it in when the caller doesn't. */
  key?: string;
  /** The largest body in bytes; 1 MiB unless given. */
  bodyLimit?: number;
  /** How long the client waits; 10 s unless given. A row with `waitMs` gets that time on top. */
  timeoutMs?: number;
}

export const operation = <
  I extends z.ZodObject,
  A extends z.ZodType,
  const P extends readonly (keyof z.input<I> & string)[],
  const K extends string = never,
>(
  row: Operation<I, A, P, K>,
) => row;

type Input<O extends Operation> = z.input<O["input"]>;
type Rest<O extends Operation> = Omit<Input<O>, O["args"][number]>;
type Leading<I, Names extends readonly string[]> = Names extends readonly [infer Name, ...infer More extends string[]]
  ? undefined extends I[Name & keyof I]
    ? [I[Name & keyof I]?, ...Leading<I, More>]
    : [I[Name & keyof I], ...Leading<I, More>]
  : [];
/** An empty record's type has every name for a key. */
type IsEmpty<T> = string extends keyof T ? true : keyof T extends never ? true : false;
type Arguments<O extends Operation> =
  IsEmpty<Rest<O>> extends true
    ? Leading<Input<O>, O["args"]>
    : Partial<Rest<O>> extends Rest<O>
      ? [...Leading<Input<O>, O["args"]>, Rest<O>?]
      : [...Leading<Input<O>, O["args"]>, Rest<O>];
type Picked<O extends Operation> = [NonNullable<O["pick"]>] extends [never]
  ? z.output<O["answer"]>
  : z.output<O["answer"]>[NonNullable<O["pick"]> & keyof z.output<O["answer"]>];

/** The client's methods for a table of rows. */
export type Methods<Table extends Record<string, Operation>> = {
  [Name in keyof Table]: (...args: Arguments<Table[Name]>) => Promise<Picked<Table[Name]>>;
};

/** What the brain's function of a row gets and answers. */
export type HandlerInput<O extends Operation> = z.output<O["input"]>;
export type HandlerAnswer<O extends Operation> = z.input<O["answer"]>;
