/** An answer that says no on purpose. The message is one sentence that is shown to the person as it stands. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  readonly extra: RefusalExtra;

  constructor(status: number, code: string, message: string, extra: RefusalExtra = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.extra = extra;
  }
}

interface RefusalExtra {
  recovery?: unknown;
  retryable?: boolean;
  detail?: unknown;
}

export function refuse(status: number, code: string, message: string, extra?: RefusalExtra): never {
  throw new Refusal(status, code, message, extra);
}
