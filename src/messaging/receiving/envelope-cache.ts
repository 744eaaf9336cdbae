/** Received envelopes in the database, from their arrival until they are dealt with. */
import type { ReceivedEnvelope } from './envelope';

/** The envelope is dealt with: it will not be handled again. */
export async function removeFromCache(_envelope: Pick<ReceivedEnvelope, 'id'>): Promise<void> {
  throw new Error('not built yet');
}
