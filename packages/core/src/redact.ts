/** Stands where a secret stood. */
export const REDACTED = "[redacted]";

/** Each finds one kind of secret; what a person needs to understand the line stays. */
const SECRETS: readonly [find: RegExp, replace: string][] = [
  [/-----BEGIN (?:[A-Z0-9 -]{1,64} )?PRIVATE KEY-----[\s\S]*?(?:-----END [A-Z0-9 -]{1,70}-----|$)/g, REDACTED],
  [/([a-z][a-z\d+.-]{0,20}:\/\/)[^\s:/?#@"'<>]*:[^\s/?#@"'<>]*@/gi, `$1${REDACTED}@`],
  [/(\bauthorization["']?\s*[:=]\s*["']?(?:bearer|basic)\s+)[\w.~+/-]+=*/gi, `$1${REDACTED}`],
  [/\b(bearer\s+)(?=[a-z_.~+/-]*\d)[\w.~+/-]{12,}=*/gi, `$1${REDACTED}`],
  [/\b(?:sk-|gh[oprsu]_|github_pat_|glpat-|npm_|xox[abprs]-|zova_[a-z]+_)[\w-]{12,}/g, REDACTED],
  [/\b(?:A[KS]IA[A-Z\d]{16}|AIza[\w-]{35})(?![\w-])/g, REDACTED],
  [/(?<![\w-])eyJ[\w-]+\.[\w-]+\.[\w-]+/g, REDACTED],
];

/** What follows a name such as `apiToken=`. */
const NAMED_SECRET =
  /(?<=(?:token|secret|passw(?:or)?d|credential|api[_-]?key|private[_-]?key)[\w.-]{0,40}["']?[ \t]{0,4}[:=][ \t]{0,4}["']?)[^\s"',;:=][^\s"',;]{7,}/gi;
/** "tokens: 12345678" and "credential: unavailable" give nothing away. */
const PLAIN_VALUE = /^(?:[a-z]{1,19}|[\d.]+|\[redacted\].*)$/i;

/** The text without tokens, keys and passwords. Those that nobody could recognise by their form have to be given. */
export function redact(text: string, given: Iterable<string> = []): string {
  let rest = text;
  for (const secret of given) if (secret) rest = rest.replaceAll(secret, REDACTED);
  for (const [find, replace] of SECRETS) rest = rest.replace(find, replace);
  return rest.replace(NAMED_SECRET, (value) => (PLAIN_VALUE.test(value) ? value : REDACTED));
}

/** At most the last `limit` characters. The whole text is searched first, so that a cut never leaves half a secret. */
export function redactedTail(text: string, limit: number): string {
  return redact(text).slice(-limit);
}
