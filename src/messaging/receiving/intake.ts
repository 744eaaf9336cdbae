/**
 * The door for everything that was polled: an envelope is stored before anything else happens to it, then waits for its
 * turn. What a crash or a failure left over comes back from the cache.
 */
import type { HandleRequest } from '../../network/surroundings';

export const handleRequest: HandleRequest = async () => {
  throw new Error('not built yet');
};

/** Handles every cached envelope again. Completes when they wait for their turn. */
export async function queueAllCached(): Promise<void> {
  throw new Error('not built yet');
}

/** The same for the envelopes of closed groups, one of which has got a new key pair. */
export async function queueAllCachedFromSource(_groupId: string): Promise<void> {
  throw new Error('not built yet');
}
