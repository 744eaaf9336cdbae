/** Marks for the profiler. They leave the timeline again, so that a long session does not fill it. */

export function perfStart(prefix: string): void {
  performance.mark(`${prefix}-start`);
}

/** Does nothing when no start was marked. */
export function perfEnd(prefix: string, measureName: string): void {
  const start = `${prefix}-start`;
  if (performance.getEntriesByName(start, 'mark').length === 0) {
    return;
  }
  performance.measure(measureName, start);
  performance.clearMarks(start);
  performance.clearMeasures(measureName);
}
