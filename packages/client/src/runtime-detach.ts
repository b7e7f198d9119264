import type { ChildProcess } from "node:child_process";
import { z } from "zod";

/**
 * The quit hand-over: the desktop asks a runtime whether it can live on alone, then commits.
 * Both steps travel over the message channel that the runtime was started with.
 */
const DetachMessage = z.discriminatedUnion("type", [
  z.object({ type: z.literal("zova.detach.request") }),
  z.object({ type: z.literal("zova.detach.refused") }),
  z.object({ type: z.literal("zova.detach.ready"), incarnation: z.string().min(1) }),
  z.object({ type: z.literal("zova.detach.commit"), incarnation: z.string().min(1) }),
  z.object({ type: z.literal("zova.detach.committed"), incarnation: z.string().min(1) }),
]);
type DetachMessage = z.infer<typeof DetachMessage>;

const ANSWER_WITHIN_MS = 2000;

/** Answers the incarnation to commit. */
export async function requestRuntimeDetach(child: ChildProcess): Promise<string> {
  const answer = await ask(child, { type: "zova.detach.request" });
  if (answer.type !== "zova.detach.ready") throw runtimeDetachUnavailable();
  return answer.incarnation;
}

export async function commitRuntimeDetach(child: ChildProcess, incarnation: string): Promise<void> {
  const answer = await ask(child, { type: "zova.detach.commit", incarnation });
  if (answer.type !== "zova.detach.committed" || answer.incarnation !== incarnation) throw runtimeDetachUnavailable();
}

function ask(child: ChildProcess, question: DetachMessage): Promise<DetachMessage> {
  return new Promise((resolve, reject) => {
    if (!child.connected) return reject(runtimeDetachUnavailable());
    const settle = (answer?: DetachMessage) => {
      clearTimeout(timer);
      child.off("message", onMessage);
      child.off("disconnect", onLost);
      child.off("exit", onLost);
      answer ? resolve(answer) : reject(runtimeDetachUnavailable());
    };
    const onMessage = (message: unknown) => {
      const answer = DetachMessage.safeParse(message);
      if (answer.success) settle(answer.data);
    };
    const onLost = () => settle();
    const timer = setTimeout(onLost, ANSWER_WITHIN_MS);
    child.on("message", onMessage);
    child.on("disconnect", onLost);
    child.on("exit", onLost);
    child.send(question, (error) => error && settle());
  });
}

export function runtimeDetachUnavailable(): Error {
  return new Error("runtime_detach_unavailable");
}

interface RuntimeDetachOptions {
  /** Names this run of the runtime; a commit for another one is ignored. */
  incarnation: string;
  /** Whether the runtime can live without the desktop, asked at each request. */
  ready: () => boolean;
  /** Committed: stop watching the parent. */
  release: () => void;
  /** The channel broke between request and commit. */
  failed: () => void;
}

/** The runtime's side of the hand-over. Answers a function that removes it. */
export function installRuntimeDetach(runtime: NodeJS.Process, options: RuntimeDetachOptions): () => void {
  const { incarnation } = options;
  let requested = false;
  const answer = (message: DetachMessage) => runtime.send?.(message, undefined, undefined, () => {});
  const onMessage = (value: unknown) => {
    const message = DetachMessage.safeParse(value).data;
    if (message?.type === "zova.detach.request") {
      requested = options.ready();
      answer(requested ? { type: "zova.detach.ready", incarnation } : { type: "zova.detach.refused" });
    }
    if (message?.type === "zova.detach.commit" && requested && message.incarnation === incarnation) {
      requested = false;
      options.release();
      answer({ type: "zova.detach.committed", incarnation });
    }
  };
  const onDisconnect = () => {
    if (requested) options.failed();
  };
  runtime.on("message", onMessage);
  runtime.on("disconnect", onDisconnect);
  return () => {
    runtime.off("message", onMessage);
    runtime.off("disconnect", onDisconnect);
  };
}
