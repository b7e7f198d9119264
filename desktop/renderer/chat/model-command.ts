import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";
import { isDefaultModel } from "@zova/contracts/vendors/lane-profile";

/** The model that "/model <id>" asks for, empty for "/model" alone; null when the text is a message. */
export function parseModelCommand(text: string): string | null {
  const command = /^\/model(?:\s+(.*))?$/s.exec(text.trim());
  return command && (command[1] ?? "").trim();
}

/** What becomes of a chat's own model, and the note that tells it. */
export type ModelChange =
  { kind: "clear"; note: string } | { kind: "set"; model: string; note: string } | { kind: "reject"; note: string };

export function resolveModelChange(requested: string | null, vendor: string): ModelChange {
  const model = requested?.trim() ?? "";
  if (!model || isDefaultModel(model)) {
    return { kind: "clear", note: `Model reset to the ${vendor} default for this chat.` };
  }
  const checked = validateModelForVendor(vendor, model);
  if (!checked.ok) return { kind: "reject", note: `✗ ${checked.reason || "invalid model"}` };
  const warning = checked.warning ? ` — ${checked.warning}` : "";
  return { kind: "set", model, note: `Model set to ${model} for this chat${warning}.` };
}
