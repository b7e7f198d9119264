/*
 * Runs the Kiro setup check on a button press and lists the outcome step by step. KiroSetup hands
 * the check to useAttempt, which tracks whether it is under way and why it failed, and keeps the
 * returned checklist in its own state. Checklist then draws the steps and the summary, and FixLine
 * adds a copy button where a fix contains a command.
 */
import type { KiroChecklist, KiroChecklistStep } from "@zova/contracts/vendors/kiro-checklist";
import { useState } from "react";
import { Button } from "../controls/button.tsx";
import { CopyButton } from "../controls/copy-button.tsx";
import { useAttempt } from "../use-attempt.ts";
import { kiroChecklistSummary, kiroFixCommand } from "./kiro-checklist-words.ts";
import "./kiro-setup.css";

/**
 * The Record type demands an entry for each status, so a new status fails to compile until it has
 * a glyph and a label.
 */
const OUTCOMES: Record<KiroChecklistStep["status"], { glyph: string; label: string }> = {
  ok: { glyph: "✓", label: "passed" },
  fail: { glyph: "✗", label: "needs fixing" },
  warn: { glyph: "!", label: "note" },
  skipped: { glyph: "–", label: "skipped" },
};

const withoutBackticks = (text: string) => text.replaceAll("`", "");

/** Looks, when asked, at everything that Kiro needs before it can work for ZOVA. */
export function KiroSetup({ run }: { run: () => Promise<KiroChecklist> }) {
  // Replaced only when a check succeeds: after a failed re-check the earlier result stays on
  // screen along with the fault.
  const [checklist, setChecklist] = useState<KiroChecklist | null>(null);
  const check = useAttempt("The Kiro setup check could not run.");
  const { busy, fault } = check;
  return (
    <section className="kiro-setup" aria-label="Kiro setup">
      <div className="page-line">
        <Button size="sm" disabled={busy} onClick={() => check.run(async () => setChecklist(await run()))}>
          {busy ? "Checking…" : checklist ? "Re-check" : "Check Kiro setup"}
        </Button>
        <span className="page-note">
          {checklist
            ? "Kiro setup check"
            : "Check that kiro-cli is installed, signed in and ready for ZOVA — step by step, with the exact fix for each problem."}
        </span>
      </div>
      {checklist && <Checklist checklist={checklist} />}
      {fault && <p role="alert">{fault}</p>}
    </section>
  );
}

/**
 * Fixes appear only under failed and warned steps. The fix text serves as the React key, so the
 * fixes of one step need to differ from each other.
 */
function Checklist({ checklist }: { checklist: KiroChecklist }) {
  return (
    <>
      <ol>
        {checklist.steps.map(({ id, status, title, detail, fix = [] }) => (
          <li key={id} data-status={status}>
            <span role="img" aria-label={OUTCOMES[status].label}>
              {OUTCOMES[status].glyph}
            </span>
            <div>
              <strong>{title}</strong> <span className="page-note">{withoutBackticks(detail)}</span>
              {(status === "fail" || status === "warn") && fix.map((one) => <FixLine key={one} fix={one} />)}
            </div>
          </li>
        ))}
      </ol>
      <p role="status">{kiroChecklistSummary(checklist)}</p>
    </>
  );
}

function FixLine({ fix }: { fix: string }) {
  // Reads the raw fix, because the backticks that mark a command are removed only for display.
  const command = kiroFixCommand(fix);
  return (
    <p className="page-line">
      {withoutBackticks(fix)}
      {command && <CopyButton text={command} aria-label={`Copy: ${command}`} />}
    </p>
  );
}
