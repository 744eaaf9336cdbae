/** The files that a stored record names: every `path` in it, at whatever depth. */
export function findPaths(record: unknown): string[] {
  if (typeof record !== 'object' || record === null) {
    return [];
  }
  return Object.entries(record).flatMap(([name, value]) =>
    name === 'path' && typeof value === 'string' && value ? [value] : findPaths(value),
  );
}
