/*
 * Draws a notice about a vendor's readiness from an issue that is already worked out. A blocking
 * issue is headed as needing setup, any other as unverified. The buttons do nothing by themselves:
 * they call back to the owner, who re-checks or switches the vendor.
 */
import type { OrchestratorIssue } from "@zova/contracts/vendors/orchestrator-readiness";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { Button } from "../controls/button.tsx";
import { IconWarning } from "../controls/icons.tsx";
import { InlineCode } from "../controls/inline-code.tsx";
import "./provider-readiness-notice.css";

export interface ProviderReadinessNoticeProps {
  issue: OrchestratorIssue;
  refreshing?: boolean;
  /**
   * Shown beneath the issue's detail and hint, which stay visible.
   */
  refreshError?: string | null;
  /**
   * Without it there is no re-check button.
   */
  onRefresh?: () => void;
  fallbackVendor?: string | null;
  /**
   * The switch button needs both this and a fallbackVendor, and hands that vendor back.
   */
  onUseFallback?: (vendor: string) => void;
}

/**
 * The alert role has assistive technology announce the notice at once, whereas status waits its
 * turn, so only blocking issues interrupt.
 */
export function ProviderReadinessNotice(props: ProviderReadinessNoticeProps) {
  const { issue, refreshing, refreshError, onRefresh, fallbackVendor, onUseFallback } = props;
  return (
    <div className="provider-notice" role={issue.blocking ? "alert" : "status"} data-blocking={issue.blocking}>
      <IconWarning size={16} className="provider-notice__mark" />
      <div className="provider-notice__text">
        <strong>{issue.blocking ? `${issue.label} needs setup` : `${issue.label} readiness is unverified`}</strong>
        <p>{issue.detail}</p>
        <p className="provider-notice__hint">
          <InlineCode text={issue.fixHint} />
        </p>
        {refreshError && <p className="provider-notice__error">{refreshError}</p>}
      </div>
      <div className="provider-notice__actions">
        {onRefresh && (
          <Button size="sm" disabled={refreshing} onClick={onRefresh}>
            {refreshing ? "Checking…" : "Re-check"}
          </Button>
        )}
        {fallbackVendor && onUseFallback && (
          <Button size="sm" variant="default" onClick={() => onUseFallback(fallbackVendor)}>
            Use {vendorLabel(fallbackVendor)} instead
          </Button>
        )}
      </div>
    </div>
  );
}
