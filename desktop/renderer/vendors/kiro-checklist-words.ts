/*
 * Words a Kiro checklist for the screen: one sentence to sum up the steps, and the command that a
 * fix offers for copying.
 */
import type { KiroChecklist } from "@zova/contracts/vendors/kiro-checklist";
import { countOf } from "../count-of.ts";

export function kiroChecklistSummary({ steps }: KiroChecklist): string {
  // Only blocking failures count; a non-blocking one adds neither a thing to fix nor a note.
  const failed = steps.filter(({ status, blocking }) => status === "fail" && blocking).length;
  const warned = steps.filter(({ status }) => status === "warn").length;
  if (failed > 0) {
    return `${countOf(failed, "thing")} to fix before ZOVA can use Kiro. Fix the first ✗, then run the check again.`;
  }
  if (warned > 0) return `Kiro is ready for ZOVA (${countOf(warned, "note")} above).`;
  return "Kiro is ready for ZOVA.";
}

/** What a fix has to copy: the code in it, or the command behind its colon. */
export function kiroFixCommand(fix: string): string | undefined {
  const code = /`([^`]+)`/.exec(fix)?.[1];
  if (code) return code;
  // Without a colon lastIndexOf gives -1, so the slice starts at 0 and takes the whole text.
  const end = fix.slice(fix.lastIndexOf(": ") + 1).trim();
  // The text must start with a listed command and a space, so that plain prose isn't offered for
  // copying.
  return /^(?:curl|kiro-cli|zova|mv|export) /.test(end) ? end : undefined;
}
