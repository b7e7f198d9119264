import { requireRendererRecordId } from "./renderer-chat-scope.ts";

export type ReviewThreadTarget =
  | { kind: "chat"; target: { targetKind: "chat"; targetId: string } }
  /** The task still has to be proven the selected chat's. */
  | { kind: "task"; target: { targetKind: "task"; targetId: string }; taskId: string };

export function resolveReviewThreadTarget(
  request: { targetKind?: unknown; targetId?: unknown },
  selected: string | null,
): ReviewThreadTarget {
  const { targetKind } = request;
  if (targetKind !== "task" && targetKind !== "chat") {
    throw new Error("A review thread is about a task or a chat, nothing else.");
  }
  const targetId = requireRendererRecordId(request.targetId, "review thread");
  if (targetKind === "chat") {
    if (targetId !== selected) throw new Error("That review thread is not the selected mission's.");
    return { kind: "chat", target: { targetKind, targetId } };
  }
  if (!selected) throw new Error("Select a mission before reading its review thread.");
  return { kind: "task", target: { targetKind, targetId }, taskId: targetId };
}
