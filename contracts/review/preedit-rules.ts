/*
 * Checks the evidence of one edit inside a zod refinement and adds an issue for each broken rule,
 * with nothing returned. Coverage comes first, then the commits, then the acceptance. A refusal
 * doesn't stop the later checks, so one record can collect several messages.
 */
import type { z } from "zod";
import { addIssue } from "../base/forms.ts";
import { gitCommitsMatch } from "../base/git-commits.ts";

interface PreflightEvidence {
  filePath: string;
  coveredFiles: readonly string[];
  coverageKind?: "file" | "symbol";
  targetUid?: string;
  fileEvidence?: unknown;
  risk: "LOW" | "MEDIUM" | "UNKNOWN" | "HIGH" | "CRITICAL";
  graphCommit?: string | null;
  headCommit?: string | null;
  baseBehindIndex?: boolean;
  acceptedBy?: string;
  acceptanceId?: string;
}

/** What an agent shows before it edits must cover exactly its target, and a wide blast radius needs an acceptance. */
export function refinePreflightEditEvidence(evidence: PreflightEvidence, context: z.RefinementCtx): void {
  const refuse = (message: string) => addIssue(context, [], message);
  const { coverageKind, coveredFiles, filePath, risk } = evidence;
  const hasFileEvidence = evidence.fileEvidence !== undefined;
  const hasTarget = evidence.targetUid !== undefined;

  if (coverageKind === "file") {
    // One entry equal to filePath passes; an empty list, a second entry or a repeated path fails.
    const coversItsFile = coveredFiles.length === 1 && coveredFiles[0] === filePath;
    if (!hasFileEvidence || hasTarget || !coversItsFile) {
      refuse("File coverage requires file evidence for exactly the covered file");
    }
  } else if (hasFileEvidence || hasTarget !== (coverageKind === "symbol")) {
    // Also reached without a coverageKind: then neither file evidence nor a targetUid may be
    // present. "symbol" needs the targetUid and no file evidence.
    refuse("Exact symbol coverage requires a symbol UID");
  }

  if (evidence.baseBehindIndex && gitCommitsMatch(evidence.graphCommit, evidence.headCommit)) {
    refuse("baseBehindIndex requires a headCommit that differs from graphCommit");
  }

  // Counts 0, 1 or 2; just 1 is half an acceptance.
  const accepted = [evidence.acceptedBy, evidence.acceptanceId].filter((member) => member !== undefined).length;
  if (accepted === 1) refuse("acceptedBy and acceptanceId are recorded together or not at all");
  // Unknown risk may come with or without an acceptance, but half of one is already refused above.
  if (risk === "UNKNOWN") return;
  const needsAcceptance = risk === "HIGH" || risk === "CRITICAL";
  // Half an acceptance gives 1 here, so a HIGH record with only acceptedBy gets the pairing
  // message and not this one.
  if (needsAcceptance && accepted === 0) {
    refuse("HIGH/CRITICAL coverage requires a coordinator blast-radius acceptance");
  }
  if (!needsAcceptance && accepted > 0) {
    refuse("a blast-radius acceptance applies only to HIGH/CRITICAL/UNKNOWN coverage");
  }
}
