/** What Kiro needs before ZOVA can use it, step by step. */
export interface KiroChecklist {
  steps: KiroChecklistStep[];
  /** No blocking step failed. */
  ready: boolean;
}

export interface KiroChecklistStep {
  id: string;
  title: string;
  detail: string;
  status: "ok" | "fail" | "warn" | "skipped";
  /** Its failure keeps ZOVA from using Kiro. */
  blocking: boolean;
  /** Commands stand between backticks. */
  fix?: string[];
}
