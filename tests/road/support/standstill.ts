/** Gives the longest time in which the page could answer nobody while it worked. */
export async function measure(work: () => Promise<unknown>): Promise<{ ms: number }> {
  let ms = 0;
  let lastTurn = performance.now();
  const turns = setInterval(() => {
    const now = performance.now();
    ms = Math.max(ms, now - lastTurn);
    lastTurn = now;
  });
  await work();
  clearInterval(turns);
  return { ms };
}
