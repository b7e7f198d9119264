const MARK = "[redacted]";

/** Each finds one kind of secret; what a person needs to understand the line stays. */
const SECRETS: readonly [find: RegExp, replace: string][] = [
  [/-----BEGIN (?:[A-Z0-9 -]{1,64} )?PRIVATE KEY-----[\s\S]*?(?:-----END [A-Z0-9 -]{1,70}-----|$)/g, MARK],
  [/([a-z][a-z\d+.-]{0,20}:\/\/)[^\s:/?#@"'<>]*:[^\s/?#@"'<>]*@/gi, `$1${MARK}@`],
  [/(\bauthorization["']?\s*[:=]\s*["']?(?:bearer|basic)\s+)[\w.~+/-]+=*/gi, `$1${MARK}`],
  [/\b(bearer\s+)(?=[a-z_.~+/-]*\d)[\w.~+/-]{12,}=*/gi, `$1${MARK}`],
  [/\b(?:sk-|gh[oprsu]_|github_pat_|glpat-|npm_|xox[abprs]-|zova_[a-z]+_)[\w-]{12,}/g, MARK],
  [/\b(?:A[KS]IA[A-Z\d]{16}|AIza[\w-]{35})(?![\w-])/g, MARK],
  [/(?<![\w-])eyJ[\w-]+\.[\w-]+\.[\w-]+/g, MARK],
];

/** What follows a name such as `apiToken=`. */
const NAMED_SECRET =
  /(?<=(?:token|secret|passw(?:or)?d|credential|api[_-]?key|private[_-]?key)[\w.-]{0,40}["']?[ \t]{0,4}[:=][ \t]{0,4}["']?)[^\s"',;:=][^\s"',;]{7,}/gi;
/** "tokens: 12345678" and "credential: unavailable" give nothing away. */
const PLAIN_VALUE = /^(?:[a-z]{1,19}|[\d.]+|\[redacted\].*)$/i;

/** The text without tokens, keys and passwords. */
export function redact(text: string): string {
  const known = SECRETS.reduce((rest, [find, replace]) => rest.replace(find, replace), text);
  return known.replace(NAMED_SECRET, (value) => (PLAIN_VALUE.test(value) ? value : MARK));
}

/** At most the last `limit` characters. The whole text is searched first, so that a cut never leaves half a secret. */
export function redactedTail(text: string, limit: number): string {
  return redact(text).slice(-limit);
}
