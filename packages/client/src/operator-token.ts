/** The operator's token from the environment, for a brain whose lockfile carries none. */
export function readOperatorToken(env: NodeJS.ProcessEnv = process.env): string | undefined {
  return env.ZOVA_OPERATOR_TOKEN?.trim() || env.ZOVA_API_TOKEN?.trim() || undefined;
}
