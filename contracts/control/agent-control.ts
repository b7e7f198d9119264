/*
 * Says which controls may be applied to an agent's job and gives the schemas for asking, recording
 * and answering them. One matrix of rules is the source of the verb list, the verb enum and the
 * verbs open to an authority. The request shapes are a second list, kept by hand, from which the
 * request union and its verbs are taken. The remaining schemas carry the recorded intent, the
 * job's control state and its generation back to the caller. A new verb needs a matrix row and,
 * unless it is left out like "create", a request shape at the matching place.
 */
import { z } from "zod";
import { frozen } from "../base/frozen.ts";
import { NativeChildId } from "../delegation/native-child.ts";
import { SessionConfigSteer } from "./session-config.ts";

/** From the lowest rank to the highest. */
export const AgentControlAuthority = z.enum(["reader", "job_control", "operator"]);
export type AgentControlAuthority = z.infer<typeof AgentControlAuthority>;

/** "route_alias": another route of the brain serves the verb. */
export const AgentControlExecutor = z.enum(["brain", "runner", "route_alias"]);
export type AgentControlExecutor = z.infer<typeof AgentControlExecutor>;

/**
 * The three classes that the matrix knows. A job's raw status has to go through
 * agentControlStatusClass before it is compared with a rule's statuses.
 */
export type AgentControlStatusClass = "queued" | "running" | "terminal";

/**
 * The matrix is checked against this with "satisfies" rather than annotated with it, so that each
 * verb keeps its literal type. With an annotation the verb enum built from the matrix would accept
 * plain strings in its type.
 */
interface AgentControlRule {
  /**
   * A plain string, since AgentControlVerb is itself derived from the matrix and would make the
   * type depend on itself here.
   */
  verb: string;
  /** What the executor's session must be able to do. */
  capability: string | null;
  /**
   * The lowest rank that may use the verb; higher ranks may use it too.
   */
  authority: AgentControlAuthority;
  executor: AgentControlExecutor;
  /** The states of a job in which the verb applies. */
  statuses: readonly AgentControlStatusClass[];
}

/** What may be done to an agent's job, by whom and when. */
export const agentControlMatrix = frozen([
  { verb: "create", capability: null, authority: "job_control", executor: "route_alias", statuses: [] },
  { verb: "assign", capability: null, authority: "operator", executor: "brain", statuses: ["queued"] },
  {
    verb: "message",
    capability: "session.followup.next_turn",
    authority: "job_control",
    executor: "runner",
    statuses: ["queued", "running"],
  },
  {
    verb: "steer",
    capability: "session.followup.next_turn",
    authority: "job_control",
    executor: "runner",
    statuses: ["queued", "running"],
  },
  {
    verb: "soft_interrupt",
    capability: "session.interrupt",
    authority: "job_control",
    executor: "runner",
    statuses: ["running"],
  },
  {
    verb: "cancel",
    capability: "session.interrupt",
    authority: "job_control",
    executor: "runner",
    statuses: ["queued", "running"],
  },
  {
    verb: "pause",
    capability: "session.interrupt",
    authority: "job_control",
    executor: "runner",
    statuses: ["running"],
  },
  { verb: "resume", capability: "session.resume", authority: "job_control", executor: "runner", statuses: ["running"] },
  {
    verb: "reassign",
    capability: "session.interrupt",
    authority: "operator",
    executor: "brain",
    statuses: ["running"],
  },
  { verb: "fork", capability: null, authority: "operator", executor: "route_alias", statuses: ["terminal"] },
  {
    verb: "inspect",
    capability: null,
    authority: "reader",
    executor: "brain",
    statuses: ["queued", "running", "terminal"],
  },
  { verb: "review", capability: null, authority: "job_control", executor: "brain", statuses: ["terminal"] },
  { verb: "archive", capability: null, authority: "job_control", executor: "brain", statuses: ["terminal"] },
  { verb: "retire", capability: null, authority: "operator", executor: "brain", statuses: ["terminal"] },
]) satisfies readonly AgentControlRule[];

/**
 * In the order of the matrix and with "create", so it holds one verb more than
 * AGENT_CONTROL_REQUEST_VERBS.
 */
export const AGENT_CONTROL_VERBS = frozen(agentControlMatrix.map(({ verb }) => verb));
export const AgentControlVerb = z.enum(AGENT_CONTROL_VERBS);
export type AgentControlVerb = z.infer<typeof AgentControlVerb>;

/** The verbs that the authority may use on an existing job. */
export function agentControlVerbsForAuthority(authority: AgentControlAuthority): AgentControlVerb[] {
  // The position in the enum is the rank: reader 0, job_control 1, operator 2. Reordering the
  // enum's values would change who may do what.
  const ranks = AgentControlAuthority.options;
  // For job_control the filter keeps rules of rank 0 and 1, which gives nine verbs from "message"
  // to "archive", in matrix order. An authority outside the enum has index -1, below every rule,
  // and so gets no verbs.
  return agentControlMatrix
    .filter((rule) => rule.verb !== "create" && ranks.indexOf(rule.authority) <= ranks.indexOf(authority))
    .map(({ verb }) => verb);
}

/**
 * Every status other than the two live ones counts as terminal, even one that nobody has heard of:
 * "done" and "paused" both give "terminal". A new live status must be added here, or its jobs are
 * offered the verbs for finished ones.
 */
export function agentControlStatusClass(status: string): AgentControlStatusClass {
  return status === "queued" || status === "running" ? status : "terminal";
}

/**
 * 65,536, counted as the string's length in UTF-16 units and not in bytes. It limits a message's
 * text and a fork's brief.
 */
export const AGENT_CONTROL_TEXT_MAX = 64 * 1024;
/**
 * Limits notes, and also the detail and recovery texts of a refusal and the detail of an
 * acknowledgement.
 */
export const AGENT_CONTROL_NOTE_MAX = 4096;

const agentId = z.string().min(1).max(256);
const longText = z.string().min(1).max(AGENT_CONTROL_TEXT_MAX);
const shortText = z.string().min(1).max(AGENT_CONTROL_NOTE_MAX);
/**
 * May be left out, but not sent empty: "" fails the minimum of one character.
 */
const note = shortText.optional();

/**
 * One strict shape for each verb, so a field that belongs to another verb is refused and not
 * dropped: "inspect" with a note fails. Keep the order of the matrix, because the operator's verbs
 * are expected to equal this list, order included.
 */
const requests = [
  z.strictObject({ verb: z.literal("assign"), agentId, note }),
  z.strictObject({ verb: z.literal("message"), text: longText }),
  z.strictObject({ verb: z.literal("steer"), sessionConfig: SessionConfigSteer }),
  z.strictObject({ verb: z.literal("soft_interrupt"), note }),
  z.strictObject({ verb: z.literal("cancel"), nativeChildId: NativeChildId.optional(), note }),
  z.strictObject({ verb: z.literal("pause"), note }),
  z.strictObject({ verb: z.literal("resume"), note }),
  z.strictObject({ verb: z.literal("reassign"), toAgentId: agentId.optional(), note }),
  z.strictObject({ verb: z.literal("fork"), brief: longText.optional(), note }),
  z.strictObject({ verb: z.literal("inspect") }),
  z.strictObject({
    verb: z.literal("review"),
    verdict: z.enum(["approved", "changes_requested", "rejected"]),
    note,
  }),
  z.strictObject({ verb: z.literal("archive"), note }),
  z.strictObject({ verb: z.literal("retire"), note }),
] as const;

/** A job is created by its own route, so "create" has no request here. */
export const AgentControlRequest = z.discriminatedUnion("verb", requests);
export type AgentControlRequest = z.infer<typeof AgentControlRequest>;

/**
 * Read from the literals of the shapes, so it can't drift from what the union accepts. Trying each
 * verb alone then leaves nine: "assign", "message", "steer" and "review" drop out, as each has a
 * required field besides the verb.
 */
export const AGENT_CONTROL_REQUEST_VERBS = requests.map((request) => request.shape.verb.value);
/** The verbs whose request is complete with the verb alone. */
export const BARE_AGENT_CONTROL_VERBS = AGENT_CONTROL_REQUEST_VERBS.filter(
  (verb) => AgentControlRequest.safeParse({ verb }).success,
);

/**
 * Where a recorded request stands. An acknowledgement can report just two of these, "applied" and
 * "refused".
 */
export const AgentControlIntentState = z.enum([
  "requested",
  "queued",
  "delivered",
  "applied",
  "refused",
  "expired",
  "superseded",
]);
export type AgentControlIntentState = z.infer<typeof AgentControlIntentState>;

export const AgentControlIssuerKind = z.enum(["human", "operator", "agent", "runner"]);
export type AgentControlIssuerKind = z.infer<typeof AgentControlIssuerKind>;

/**
 * Separate from the job's status, which travels beside it as a free string. "paused" is a control
 * state; handed to agentControlStatusClass as a status it would read as terminal.
 */
export const AgentControlState = z.enum(["active", "paused", "reassigning", "reviewed", "archived", "retired"]);
export type AgentControlState = z.infer<typeof AgentControlState>;

/**
 * A closed set: a refusal with a code that isn't listed here fails to parse, and with it the
 * answer that contains it.
 */
export const AgentControlRecoveryCode = z.enum([
  "verb_not_applicable",
  "transport_unsupported",
  "status_not_applicable",
  "authority_denied",
  "capability_denied",
  "generation_stale",
  "intent_conflict",
  "agent_blocked",
]);
export type AgentControlRecoveryCode = z.infer<typeof AgentControlRecoveryCode>;

/** Why a request was refused and what its caller can do instead. */
export const agentControlRecoverySchema = z.strictObject({
  code: AgentControlRecoveryCode,
  verb: AgentControlVerb,
  detail: shortText,
  recovery: shortText,
  alternatives: z.array(AgentControlVerb).max(AGENT_CONTROL_VERBS.length),
});
export type AgentControlRecovery = z.infer<typeof agentControlRecoverySchema>;

/**
 * Must not be empty but has no upper limit, unlike shortText.
 */
const text = z.string().min(1);
/**
 * Zero is valid; negative numbers and fractions are not.
 */
const count = z.int().min(0);
/**
 * The key must be present: null stands for no value, while leaving the field out is refused. An
 * empty string passes.
 */
const nullableText = z.string().nullable();

/** A request on its way to whoever carries it out. */
export const AgentControlIntent = z.strictObject({
  id: text,
  jobId: text,
  verb: AgentControlVerb,
  state: AgentControlIntentState,
  /** The job's control generation for which it was issued. */
  generation: count,
  issuerKind: AgentControlIssuerKind,
  issuerId: nullableText,
  capability: nullableText,
  capabilityMode: z.enum(["static", "compiled"]).nullable(),
  capabilityDigest: nullableText,
  payload: z.unknown().optional(),
  detail: nullableText,
  recovery: nullableText,
  ackedAt: nullableText,
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type AgentControlIntent = z.infer<typeof AgentControlIntent>;

/**
 * The detail is required for both states, so even a success has to say something, in 1 to 4096
 * characters.
 */
export const AgentControlAck = z.strictObject({ state: z.enum(["applied", "refused"]), detail: shortText });
export type AgentControlAck = z.infer<typeof AgentControlAck>;

/**
 * Intents carry the generation for which they were issued, so a reader can compare each with
 * controlGeneration, the job's own.
 */
export const AgentControlIntentList = z.strictObject({
  controlGeneration: count,
  controlState: AgentControlState,
  /** How many expired because the job's generation had moved. */
  expiredStale: count,
  intents: z.array(AgentControlIntent),
});
export type AgentControlIntentList = z.infer<typeof AgentControlIntentList>;

/**
 * The intent may be null, but its key must be there. The state and generation are given in either
 * case.
 */
export const AgentControlSubmitResult = z.strictObject({
  intent: AgentControlIntent.nullable(),
  controlState: AgentControlState,
  controlGeneration: count,
  /** The request repeated one already recorded. */
  replayed: z.boolean(),
});
export type AgentControlSubmitResult = z.infer<typeof AgentControlSubmitResult>;

/** The matrix as the brain resolves it for one job's transport. */
export const AgentControlMatrixRow = z.strictObject({
  verb: AgentControlVerb,
  supported: z.boolean(),
  capability: nullableText,
  authority: AgentControlAuthority,
  executor: AgentControlExecutor,
  recovery: z.string().optional(),
});
export type AgentControlMatrixRow = z.infer<typeof AgentControlMatrixRow>;

/** All controls of one job. `applicable` alone says what can be used now. */
export const AgentControlInventory = z.strictObject({
  jobId: text,
  status: z.string(),
  controlState: AgentControlState,
  controlGeneration: count,
  assignedAgentId: nullableText,
  reassignedFromAgentId: nullableText,
  transport: z.strictObject({ vendorId: z.string(), acpLane: z.boolean() }),
  matrix: z.array(AgentControlMatrixRow),
  applicable: z.array(AgentControlVerb),
  intents: z.array(AgentControlIntent),
});
export type AgentControlInventory = z.infer<typeof AgentControlInventory>;

/**
 * Intent, recovery and result may each be null, and the schema ties none of them to the outcome. A
 * reader must therefore check for null even after seeing "refused" or "applied".
 */
export const AgentControlAnswer = z.strictObject({
  verb: AgentControlVerb,
  outcome: z.enum(["applied", "queued", "refused"]),
  intent: AgentControlIntent.nullable(),
  controlState: AgentControlState,
  controlGeneration: count,
  recovery: agentControlRecoverySchema.nullable(),
  result: z.record(z.string(), z.unknown()).nullable(),
});
export type AgentControlAnswer = z.infer<typeof AgentControlAnswer>;
