/** A network in changing trouble. Whatever happens to its nodes, nothing may get lost, come twice or out of order. */
import { expect, test } from 'vitest';
import { type Faults, startLocalNetwork } from '../../localnet';
import { fillPart } from '../../tests/support/fill-part';
import { joinNetwork, makeStoreParams } from '../../tests/support/network-client';
import { makeIdentity } from '../../tests/support/peer';
import { toHex } from '../core/encoding';
import { sleepFor } from '../core/promises';
import { SwarmPolling } from './polling';
import { pickRandom, shuffled } from './random';
import type { Snode } from './snode';
import { storeOnNode } from './storage-calls';
import { networkSurroundings } from './surroundings';
import { getSwarmFor } from './swarms';

const SENDERS = 10;
const MESSAGES_OF_EACH = 12;
/** So many requests meet each trouble. By the clock alone, on a busy machine nodes would change before they are asked. */
const REQUESTS_OF_A_ROUND = 100;
/** Some troubles let hardly any through. */
const LONGEST_ROUND_MS = 5000;

const TROUBLES: Faults[] = [
  { delay: 300 },
  { drop: true },
  { answer: { status: 500 } },
  { storageAnswer: { status: 500 } },
  { nextNodeMissing: true },
  { clockOffset: 600_000 },
];

test('no message gets lost, comes twice or out of order while a third of the nodes fail', async () => {
  const network = await startLocalNetwork();
  const identity = await makeIdentity();
  const ourId = toHex(identity.pubKey);
  joinNetwork(network, identity);
  fillPart(networkSurroundings, { conversations: { get: () => undefined, getAll: () => [] } });
  const received: string[] = [];
  fillPart(networkSurroundings, {
    handleRequest: async envelope => {
      received.push(new TextDecoder().decode(envelope));
    },
  });

  const send = async (envelope: string) => {
    const params = () => makeStoreParams(ourId, envelope);
    const attempt = async () =>
      storeOnNode(pickRandom(await getSwarmFor(ourId)) as Snode, params());
    while (!(await attempt().catch(() => false))) {
      await sleepFor(50);
    }
  };
  const messagesOf = (sender: number) =>
    Array.from({ length: MESSAGES_OF_EACH }, (_, index) => `${sender} ${index}`);
  const senders = Array.from({ length: SENDERS }, async (_, sender) => {
    for (const message of messagesOf(sender)) {
      await send(message);
      await sleepFor(50);
    }
  });
  let isOver = false;
  const allSent = Promise.all(senders).then(() => {
    isOver = true;
  });

  const makeTrouble = async () => {
    for (let round = 0; !isOver; round += 1) {
      const failing = shuffled(network.nodes).slice(0, network.nodes.length / 3);
      for (const node of network.nodes) {
        const trouble = failing.includes(node) ? pickRandom(TROUBLES) : undefined;
        network.setFaults(node.pubkey_ed25519, trouble);
      }
      if (round % 3 === 1) {
        network.moveSwarm(ourId);
      }
      const isGone = round === 2;
      network.setGone(isGone);
      const answered = network.log.length;
      const end = Date.now() + (isGone ? 0 : LONGEST_ROUND_MS);
      do {
        await sleepFor(500);
      } while (!isOver && network.log.length < answered + REQUESTS_OF_A_ROUND && Date.now() < end);
    }
    network.setGone(false);
  };
  const polling = new SwarmPolling();
  const receive = async () => {
    while (!isOver || received.length < SENDERS * MESSAGES_OF_EACH) {
      // One that takes too long fails, and the next one goes on.
      await polling.pollForAllKeys().catch(() => undefined);
    }
  };
  await Promise.all([allSent, makeTrouble(), receive()]);
  await network.close();

  expect(received).toHaveLength(SENDERS * MESSAGES_OF_EACH);
  for (let sender = 0; sender < SENDERS; sender += 1) {
    expect(received.filter(message => message.startsWith(`${sender} `))).toEqual(
      messagesOf(sender),
    );
  }
});
