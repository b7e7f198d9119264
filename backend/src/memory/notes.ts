/*
 * Stores memory notes and recalls them for a task. The lists of modules, symbols and topics are
 * kept as JSON text in their columns, so addNote turns them into text and noteOf parses them on
 * each read.
 */
import type { MemoryNote } from "@zova/contracts/memory/memory-note";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { withoutSecrets } from "../storage/without-secrets.ts";

type NoteRow = Omit<MemoryNote, "modules" | "symbols" | "topics"> & Record<"modules" | "symbols" | "topics", string>;

/**
 * The aliases must match the keys of NoteRow, because the cast in the queries checks nothing.
 */
const columns = `id, kind, text, trust, created_by AS createdBy, task_id AS taskId, chat_id AS chatId,
  workspace_path AS workspacePath, modules, symbols, topics, created_at AS createdAt`;

export function addNote(store: Store, note: Omit<MemoryNote, "id" | "createdAt">): MemoryNote {
  const id = `mem-${store.newId()}`;
  store.insert("memory_notes", {
    id,
    kind: note.kind,
    text: withoutSecrets(note.text),
    trust: note.trust,
    created_by: note.createdBy,
    chat_id: note.chatId,
    task_id: note.taskId,
    workspace_path: note.workspacePath,
    modules: JSON.stringify(note.modules),
    symbols: JSON.stringify(note.symbols),
    topics: JSON.stringify(note.topics),
    created_at: store.now(),
  });
  // Read back so that the caller gets the text as it was stored, after withoutSecrets.
  const row = store.get<NoteRow>(`SELECT ${columns} FROM memory_notes WHERE id = ?`, [id]);
  return row ? noteOf(row) : refuse(404, "memory.not_found", "This note doesn't exist.");
}

export function recallForTask(store: Store, taskId: string): MemoryNote[] {
  // The task's own notes come before those of its chat, and 20 is the limit for both together. A
  // task without a chat gets only its own, since a comparison with NULL matches no row.
  const rows = store.all<NoteRow>(
    `SELECT ${columns} FROM memory_notes
     WHERE task_id = @taskId OR chat_id = (SELECT chat_id FROM tasks WHERE id = @taskId)
     ORDER BY task_id = @taskId DESC, id DESC LIMIT 20`,
    { taskId },
  );
  return rows.map(noteOf);
}

function noteOf({ modules, symbols, topics, ...row }: NoteRow): MemoryNote {
  return { ...row, modules: JSON.parse(modules), symbols: JSON.parse(symbols), topics: JSON.parse(topics) };
}
