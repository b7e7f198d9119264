/** The part of a ledger record that says which note it is about, and inside which fence. */
interface Scope {
  kind: string;
  id: string;
}

export interface AdmissionFence {
  tenant: Scope;
  workspaceFingerprint: string;
  mission: Scope;
}

export interface AdmissionSubjectKeys extends AdmissionFence {
  noteId: string;
  claimIdentity: string;
}

interface TimedRow {
  effectiveFrom: string;
  invalidation: { effectiveAt: string } | null;
}

export const tenantKey = (tenant: Scope) => `${tenant.kind}:${tenant.id}`;
export const missionKey = (mission: Scope) => `${mission.kind}:${mission.id}`;

export function sameFence(a: AdmissionFence, b: AdmissionFence): boolean {
  return (
    tenantKey(a.tenant) === tenantKey(b.tenant) &&
    a.workspaceFingerprint === b.workspaceFingerprint &&
    missionKey(a.mission) === missionKey(b.mission)
  );
}

export function sameSubject(a: AdmissionSubjectKeys, b: AdmissionSubjectKeys): boolean {
  return a.noteId === b.noteId && a.claimIdentity === b.claimIdentity && sameFence(a, b);
}

/** Ledger times may carry any offset: compare them as instants, never as texts. */
export const isAfter = (a: string, b: string) => Date.parse(a) > Date.parse(b);

export function activeAt(row: TimedRow, instant: string): boolean {
  return !isAfter(row.effectiveFrom, instant) && (!row.invalidation || isAfter(row.invalidation.effectiveAt, instant));
}
