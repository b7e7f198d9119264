/** What the operator agrees to before a coordinator's usage is read. */
export const COST_CAPTURE_CONSENT =
  "The reader parses usage records in that one session file, can encounter mixed transcript records while locating them, and persists only usage metadata. It never exposes or stores message content, tool arguments, outputs, file paths or transcript excerpts. No file or usage data is uploaded. Revocation stops reads immediately and invalidates pending ingress; retained usage metadata follows local ledger retention.";
