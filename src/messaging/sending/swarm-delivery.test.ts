import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { fillPart } from '../../../tests/support/fill-part';
import { makeSnodes } from '../../../tests/support/network';
import { identitySources } from '../../core/own-identity';
import { sleepFor } from '../../core/promises';
import { OstrelService } from '../../core/schema';
import { SwarmDelivery } from './swarm-delivery';

const failures = vi.hoisted((): WeakRef<Error>[] => []);
vi.mock('../../network/swarms', () => ({ getSwarmFor: async () => makeSnodes(5) }));
vi.mock('../../network/storage-calls', () => ({
  storeOnNode: async () => {
    const failure = new Error('No network');
    failures.push(new WeakRef(failure));
    throw failure;
  },
}));

setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

test('a message that waits for the network for days keeps nothing of its failed attempts', async () => {
  fillPart(identitySources, { getNumber: () => 'c7us' });
  const message = {
    identifier: 'm1',
    plainTextBuffer: new Uint8Array(),
    device: `c7${'a'.repeat(64)}`,
    ttl: 1,
    encryption: OstrelService.Envelope.Type.MIVRA_MESSAGE,
  };
  const sealed = { wrappedEnvelope: new Uint8Array(), effectiveTimestamp: Date.now() };
  const delivery = new SwarmDelivery(message, sealed, async () => true);
  for (let count = 0; count < 10; count += 1) {
    await delivery.attempt().catch(() => {});
  }
  expect(failures).toHaveLength(10);
  // Within a turn of the event loop nothing goes that was looked at through a weak reference.
  await sleepFor(0);
  collectGarbage();
  const kept = failures.filter(failure => failure.deref());
  // The engine itself may hold the last one.
  expect(kept.length).toBeLessThan(2);
  await delivery.attempt().catch(() => {});
});
