/**
 * What the user has sent or deleted and the database does not know yet, and what ends a call on the other side. The program
 * must not end before.
 */
const beingStored = new Set<Promise<unknown>>();

export async function keepOpenFor<T>(storing: Promise<T>): Promise<T> {
  beingStored.add(storing);
  try {
    return await storing;
  } finally {
    beingStored.delete(storing);
  }
}

/** Also waits for what is begun meanwhile. */
export async function whenAllIsStored(): Promise<void> {
  while (beingStored.size > 0) {
    await Promise.allSettled(beingStored);
  }
}
