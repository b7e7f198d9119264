/** A line above the workspace. Folded away, it stays in the status bar. */
export interface RuntimeNotice {
  id: string;
  tone: "info" | "warning" | "error";
  text: string;
  action?: RuntimeNoticeAction;
}

export interface RuntimeNoticeAction {
  kind: "open-status" | "open-settings";
  label: string;
}
