import type { ZovaApiClient } from "@zova/client/api-client";
import type { z } from "zod";

/** The agent that calls. The brain knows it by its token, and alone decides what it may do. */
export interface Caller {
  brain: ZovaApiClient;
  jobId: string;
}

export interface Tool<Input extends z.ZodObject = z.ZodObject> {
  /** What the model reads: what the tool does, and when to take it. */
  description: string;
  input: Input;
  /** What the model gets: a text as it stands, or a record. */
  run(caller: Caller, input: z.output<Input>): Promise<unknown>;
}

export const tool = <Input extends z.ZodObject>(row: Tool<Input>) => row as unknown as Tool;
