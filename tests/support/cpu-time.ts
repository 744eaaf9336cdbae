/** The time that the processor works on something, in milliseconds: that in which it serves others does not count. */
export function measureWork(work: () => void): number {
  const before = process.cpuUsage();
  work();
  return process.cpuUsage(before).user / 1000;
}
