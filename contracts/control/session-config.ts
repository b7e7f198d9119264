import { z } from "zod";

const id = z.string().min(1).max(256).optional();

/** Changes a running session's mode, model or one of its options. */
export const SessionConfigSteer = z.strictObject({
  kind: z.literal("session_config"),
  verb: z.enum(["set_mode", "set_model", "set_config_option"]),
  modeId: id,
  modelId: id,
  configId: id,
  value: z.union([z.string(), z.boolean()]).optional(),
  configType: z.enum(["select", "boolean"]).optional(),
});
export type SessionConfigSteer = z.infer<typeof SessionConfigSteer>;
