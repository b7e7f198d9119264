/** An answer of the brain with an error status. `message` is a sentence that can be shown as it stands. */
export class ZovaApiHttpError extends Error {
  override readonly name = "ZovaApiHttpError";
  readonly status: number;
  readonly code: string | undefined;
  readonly recovery: unknown;
  readonly retryable: boolean | undefined;
  readonly detail: unknown;

  constructor(status: number, body: unknown) {
    const record = typeof body === "object" && body !== null ? (body as Record<string, unknown>) : {};
    super(typeof record.message === "string" ? record.message : `The brain answered with status ${status}.`);
    this.status = status;
    this.code = typeof record.code === "string" ? record.code : undefined;
    this.recovery = record.recovery;
    this.retryable = typeof record.retryable === "boolean" ? record.retryable : undefined;
    this.detail = record.detail;
  }
}
