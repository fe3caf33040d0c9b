/** How long the work takes by itself: by the clock, other programs would count too. */
export function processorSeconds(work: () => void): number {
  const begin = process.cpuUsage();
  work();
  return process.cpuUsage(begin).user / 1_000_000;
}
