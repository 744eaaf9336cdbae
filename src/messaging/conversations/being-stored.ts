/** What the user has sent or deleted and the database does not know yet. The program must not end before. */
import { sleepFor } from '../../core/promises';

const beingStored = new Set<Promise<unknown>>();

export async function keepOpenFor<T>(storing: Promise<T>): Promise<T> {
  beingStored.add(storing);
  try {
    return await storing;
  } finally {
    beingStored.delete(storing);
  }
}

/** So long the program's end waits for the network. Nobody sees it: the window is gone by then. */
const FAREWELL_MS = 5000;

/** For what others are to hear now, and not when the user starts the program again. Gives what it takes. */
export function keepOpenToSend<Sent>(sending: Promise<Sent>): Promise<Sent> {
  // The caller hears of a failure.
  keepOpenFor(Promise.race([sending, sleepFor(FAREWELL_MS)])).catch(() => {});
  return sending;
}

/** Also waits for what is begun meanwhile. */
export async function whenAllIsStored(): Promise<void> {
  while (beingStored.size > 0) {
    await Promise.allSettled(beingStored);
  }
}
