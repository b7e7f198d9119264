export interface DesktopPreset {
  id: string;
  name: string;
  vendor: "claude-code" | "codex";
  model: string;
  effort: "low" | "medium" | "high";
  permission: "strict" | "default" | "auto-edits";
}
