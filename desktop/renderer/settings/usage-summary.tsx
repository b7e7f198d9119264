/*
 * Fetches the local usage summary when the operator asks for it and prints it as a short list of
 * text lines. Nothing is requested on mount; the same button loads first and refreshes later.
 */
import { useState } from "react";
import type { ObservatorySummary } from "../../shared/requests.ts";
import { Button } from "../controls/button.tsx";
import { reasonOf } from "../reason-of.ts";

/** What the usage data on this machine holds. */
export function UsageSummary() {
  const [summary, setSummary] = useState<ObservatorySummary | null>(null);
  const [error, setError] = useState<string | null>(null);
  // A failed refresh sets only the error, so the last good summary stays listed beneath it. The
  // next success replaces the summary and clears the error.
  const load = async () => {
    try {
      setSummary(await window.zova.observatorySummary());
      setError(null);
    } catch (failure) {
      setError(reasonOf(failure, "summary unavailable"));
    }
  };
  return (
    <div className="usage-summary">
      <Button variant="ghost" onClick={load}>
        {summary ? "Refresh local summary" : "View local summary"}
      </Button>
      {error && <p role="alert">{error}</p>}
      {summary && (
        <ul data-selectable="">
          {usageLines(summary).map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
    </div>
  );
}

function usageLines(summary: ObservatorySummary): string[] {
  // Crashes arrive as counts by kind and are shown as one total: counts of 2 and 1 give 3, an
  // empty record gives 0.
  const crashes = Object.values(summary.crashes).reduce((sum, count) => sum + count, 0);
  // Keeps the date part of an ISO stamp, so the day is the one written in the stamp, not converted
  // to local time.
  const day = (stamp: string | undefined) => stamp?.slice(0, 10) ?? "—";
  const { first_chat, first_dispatch, first_merge } = summary.funnel;
  const consent = summary.consentGrantedAt ? day(summary.consentGrantedAt) : "not recorded (reporting defaults on)";
  // Never below 1 KB: 300 bytes round to 0 and are lifted to 1, while 1600 bytes round to 2.
  const kilobytes = Math.max(1, Math.round(summary.spoolBytes / 1024));
  // The lines also serve as React keys, so they have to differ from each other; their fixed
  // opening words see to that.
  return [
    `Launches ${summary.launches} · crashes ${crashes} · update checks ${summary.updateChecks} · updates applied ${summary.updatesApplied}`,
    `Gate passed ${summary.gatePassed ?? 0} · gate refused ${summary.gateRefused ?? 0} · ZOVA tool calls ${summary.mcpToolCalls ?? 0} · AI generations ${summary.aiGenerations ?? 0}`,
    `Surface starts ${summary.surfaceStarts ?? 0} · dispatches completed ${summary.dispatchesCompleted ?? 0} · refusals recorded ${summary.refusalsRaised ?? 0}`,
    `First chat ${day(first_chat)} · first dispatch ${day(first_dispatch)} · first merge ${day(first_merge)}`,
    `Explicit consent ${consent} · spool ${kilobytes} KB, local only`,
  ];
}
