/** Whether a path holds "." or ".." between slashes of either kind, so that it isn't the one way to write its target. */
export function hasDotSegment(path: string): boolean {
  return path.split(/[\\/]+/).some((segment) => segment === "." || segment === "..");
}
