export const CREDENTIAL_WORDS = /token|secret|password|passwd|credential|api[_-]?key|private[_-]?key/i;
const PLACEHOLDER = /^(?:<[^<>]+>|\$\{[^{}]+\}|changeme|x+|your-.+)$/is;

/** What documentation and templates write where a credential would stand. */
export const isPlaceholder = (value: string) => PLACEHOLDER.test(value);
