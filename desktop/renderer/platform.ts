/**
 * Looks for an Apple name in the browser's platform string; without a navigator the string is
 * empty and the answer is false.
 */
export function isApple(platform = globalThis.navigator?.platform ?? ""): boolean {
  return /Mac|iPhone|iPad/.test(platform);
}
