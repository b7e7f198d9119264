/*
 * Draws one vendor's row: icon, name, status badge, quota line and a note, then the agent count
 * between a minus and a plus button. The row keeps no state. A press hands a step of -1 or 1 to
 * the parent through onStep, and the number changes once a lane with another count comes back in.
 */
import type { ReactNode } from "react";
import { FLEET_MAX } from "../../shared/fleet.ts";
import { Badge } from "../controls/badge.tsx";
import { Button } from "../controls/button.tsx";
import { DashGlyph, IconPlus } from "../controls/icons.tsx";
import { InlineCode } from "../controls/inline-code.tsx";
import type { LaneStatus } from "../vendors/lane-status.ts";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import { VendorQuotaLine } from "../vendors/vendor-quota-line.tsx";

/**
 * Looked up by the lane's tone after the adjustment below: a warn lane with a count of 0 becomes
 * idle and so gets a neutral badge.
 */
const TONES = { idle: "neutral", warn: "warn", danger: "danger", ready: "ready" } as const;

export interface LaneRowProps {
  lane: LaneStatus;
  online: boolean;
  onStep: (step: 1 | -1) => void;
  /** The lane's own choices. */
  children?: ReactNode;
}

/** One vendor: how it stands, and how many of its agents may work at once. */
export function LaneRow({ lane, online, onStep, children }: LaneRowProps) {
  const { vendor, label, chip, count } = lane;
  // Nobody has to set up an agent that isn't wanted.
  const tone = lane.tone === "warn" && count === 0 ? "idle" : lane.tone;
  // The note falls back to detail only where action is null or undefined. Steps stop at 0 and at
  // FLEET_MAX, measured on this lane's own count.
  return (
    <li className="crew-lane">
      <VendorIcon vendor={vendor} size={18} />
      <div className="crew-lane-copy">
        <h3>
          {label} <Badge tone={TONES[tone]}>{chip}</Badge> <VendorQuotaLine lane={lane} />
        </h3>
        <p className="page-note">
          <InlineCode text={lane.action ?? lane.detail} />
        </p>
        {children && <div className="crew-lane-choices">{children}</div>}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for form controls. */}
      <div role="group" aria-label={`${label} agents`} className="crew-seats">
        <Button
          size="icon"
          aria-label={`Fewer ${label} agents`}
          disabled={!online || count === 0}
          onClick={() => onStep(-1)}
        >
          <DashGlyph size={13} />
        </Button>
        <output aria-live="polite">{count}</output>
        <Button
          size="icon"
          aria-label={`More ${label} agents`}
          disabled={!online || count >= FLEET_MAX}
          onClick={() => onStep(1)}
        >
          <IconPlus size={14} />
        </Button>
      </div>
    </li>
  );
}
