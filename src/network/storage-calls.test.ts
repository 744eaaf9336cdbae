/** Calls to storage nodes, made against a whole network. */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { type LocalNetwork, startLocalNetwork } from '../../localnet';
import { type MemoryNetworkStore, makeSnodes } from '../../tests/support/network';
import { joinNetwork } from '../../tests/support/network-client';
import { makeIdentity } from '../../tests/support/peer';
import { DURATION } from '../core/constants';
import { toHex } from '../core/encoding';
import { deferred } from '../core/promises';
import { getSodiumRenderer } from '../core/sodium';
import { jobs } from '../core/worker/jobs';
import { type HttpClient, httpClient } from '../shell/http';
import { nodeHttpClient } from '../shell/main/http-client';
import { memory } from './memory';
import { getMivraIDForWuxName } from './name-service';
import { forceNetworkDeletion, networkDeleteMessages } from './network-deletion';
import { getNowWithNetworkOffset } from './network-time';
import { getOnionPath } from './paths';
import { agreeOnNodes, forceRefreshRandomSnodePool, intersectNodeLists } from './pool-refresh';
import { snodeRpc } from './rpc';
import type { Snode } from './snode';
import { retrieveNextMessages, storeOnNode } from './storage-calls';
import { getSwarmFor } from './swarms';

let network: LocalNetwork;
let identity: Awaited<ReturnType<typeof makeIdentity>>;
let ourId: string;
let store: MemoryNetworkStore;

beforeAll(async () => {
  network = await startLocalNetwork();
});
afterAll(() => network.close());

beforeEach(async () => {
  // Nodes keep what a test has sent.
  identity = await makeIdentity();
  ourId = toHex(identity.pubKey);
  network.repairNodes();
  store = joinNetwork(network, identity);
});

const keysOf = (nodes: readonly { pubkey_ed25519: string }[]) =>
  nodes.map(node => node.pubkey_ed25519).sort();

const callsSince = (from: number, method: string) =>
  network.log.slice(from).filter(entry => entry.method === method);

async function sendToOurselves(text: string): Promise<string> {
  const [member] = await getSwarmFor(ourId);
  const hash = await storeOnNode(member as Snode, {
    pubKey: ourId,
    ttl: '60000',
    timestamp: String(getNowWithNetworkOffset()),
    data: btoa(text),
    isSyncMessage: false,
    namespace: 0,
  });
  return String(hash);
}

async function fetchTexts(): Promise<string[]> {
  const [member] = await getSwarmFor(ourId);
  const messages = await retrieveNextMessages(member as Snode, '', ourId, 0);
  return messages.map(message => atob(message.data));
}

/** Nobody answers the first questions. Their number must be known. */
async function whileNodesKeepSilent<T>(
  { questions, ms }: { questions: number; ms: number },
  ask: () => Promise<T>,
): Promise<T> {
  const silent = vi.fn<HttpClient>(() => new Promise(() => {}));
  httpClient.fill(silent);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const answer = ask();
  await expect.poll(() => silent.mock.calls).toHaveLength(questions);
  httpClient.fill(nodeHttpClient);
  await vi.advanceTimersByTimeAsync(ms);
  vi.useRealTimers();
  return answer;
}

describe('the swarm of an id', () => {
  test('is looked up once and then known, also after a restart', async () => {
    const swarm = network.swarmOf(ourId);
    expect(keysOf(await getSwarmFor(ourId))).toEqual(keysOf(swarm));
    const before = network.log.length;

    expect(keysOf(await getSwarmFor(ourId))).toEqual(keysOf(swarm));
    expect(store.swarms.get(ourId)?.toSorted()).toEqual(keysOf(swarm));
    expect(network.log).toHaveLength(before);
  });

  test('is looked up anew when fewer than three members are left', async () => {
    const swarm = network.swarmOf(ourId);
    await getSwarmFor(ourId);
    memory.snodePool = memory.snodePool.filter(
      snode => !keysOf(swarm.slice(2)).includes(snode.pubkey_ed25519),
    );

    expect(keysOf(await getSwarmFor(ourId))).toEqual(keysOf(swarm));
  });

  test('is told by another node when the one asked keeps silent', async () => {
    await getOnionPath();
    const relays = keysOf(memory.onionPaths.flat());
    memory.snodePool = memory.snodePool.filter(node => !relays.includes(node.pubkey_ed25519));
    const { promise: isAsked, resolve: hear } = deferred<void>();
    const silence = {
      get delay() {
        hear();
        return DURATION.HOURS;
      },
    };
    for (const { pubkey_ed25519 } of memory.snodePool) {
      network.setFaults(pubkey_ed25519, silence);
    }
    const swarm = getSwarmFor(ourId);
    await isAsked;
    for (const { pubkey_ed25519 } of memory.snodePool) {
      network.setFaults(pubkey_ed25519);
    }
    expect(keysOf(await swarm)).toEqual(keysOf(network.swarmOf(ourId)));
  });
});

describe('the refresh of the pool', () => {
  const nodes = makeSnodes(30);

  test('keeps what three lists share, in the order of the first', () => {
    const lists = [nodes.slice(0, 28), nodes.slice(3).reverse(), [...nodes, ...nodes]];
    expect(intersectNodeLists(lists)).toEqual(nodes.slice(3, 28));
  });

  test.each([0, 1, 2])('takes no keys on the word of one node, be it the %s.', liar => {
    const lies = nodes.map(node => ({ ...node, pubkey_x25519: 'f'.repeat(64) }));
    const lists = [nodes, nodes, nodes].with(liar, lies);
    expect(intersectNodeLists(lists)).toEqual(nodes);
  });

  test.each([0, 1, 2])('loses no nodes on the word of one, be it the %s.', liar => {
    const all = makeSnodes(100);
    const lists = [all, all, all].with(liar, all.slice(0, 30));
    expect(() => agreeOnNodes(lists, [])).toThrow('Inconsistent snode pools');
    expect(agreeOnNodes([all, all, all].with(liar, all.slice(5)), all)).toEqual(all.slice(5));
  });

  test('loses no nodes on the word of two that lie alike', () => {
    const all = makeSnodes(100);
    const few = all.slice(0, 30);
    expect(() => agreeOnNodes([few, all, few], all)).toThrow('Inconsistent snode pools');
  });

  test('takes over what the nodes agree on, without a seed', async () => {
    await getSwarmFor(ourId);
    const [gone, ...left] = memory.snodePool;
    memory.snodePool = left;
    memory.snodeFailureCount.set('some node', 2);
    const before = network.log.length;

    const pool = await forceRefreshRandomSnodePool();

    expect(pool).toContainEqual(gone);
    expect(keysOf((await store.getSnodePoolFromDb()) as Snode[])).toEqual(keysOf(network.nodes));
    expect(memory.snodeFailureCount.size).toBe(0);
    expect(callsSince(before, 'torviad_request')).toHaveLength(3);
    expect(callsSince(before, 'get_n_master_nodes')).toEqual([]);
  });
});

describe('deleting from the network', () => {
  test('deletes the named messages, then all, and names members that did not', async () => {
    const hash = await sendToOurselves('one');
    await sendToOurselves('two');

    expect(await networkDeleteMessages([hash])).toEqual([]);
    expect(await fetchTexts()).toEqual(['two']);

    const [failing] = network.swarmOf(ourId);
    network.setFaults(String(failing?.pubkey_ed25519), { storageAnswer: { status: 500 } });
    // The failing member cannot pass the deletion on, so only the others may be asked.
    memory.snodePool = memory.snodePool.filter(
      node => node.pubkey_ed25519 !== failing?.pubkey_ed25519,
    );
    expect(await forceNetworkDeletion()).toEqual([failing?.pubkey_ed25519]);
    expect(await fetchTexts()).toEqual([]);
  });

  test('believes no member that proves the deletion by a key of its own', async () => {
    const { publicKey, privateKey } = identity.ed25519KeyPair;
    const hash = await sendToOurselves('one');
    const proof = new TextEncoder().encode(`${ourId}${hash}${hash}`);
    const signature = (await getSodiumRenderer()).crypto_sign_detached(proof, privateKey, 'base64');
    const swarm = { [toHex(publicKey)]: { deleted: [hash], signature } };
    const storageAnswer = { status: 200, body: JSON.stringify({ swarm }) };
    for (const { pubkey_ed25519 } of network.swarmOf(ourId)) {
      network.setFaults(pubkey_ed25519, { storageAnswer });
    }

    expect(await networkDeleteMessages([hash])).toBeNull();
  });

  test('asks another member when one keeps silent', async () => {
    const hash = await sendToOurselves('one');

    expect(
      await whileNodesKeepSilent({ questions: 1, ms: 31_000 }, () => networkDeleteMessages([hash])),
    ).toEqual([]);
  });
});

describe('a name', () => {
  const accountId = `c7${'ab'.repeat(32)}`;

  test('leads to the account that three nodes agree on', async () => {
    network.registerName('alice.zqv', accountId);
    expect(await getMivraIDForWuxName('Alice.zqv')).toBe(accountId);
  });

  test('is asked of other nodes when some keep silent', async () => {
    network.registerName('carol.zqv', accountId);
    await getOnionPath();

    expect(
      await whileNodesKeepSilent({ questions: 3, ms: 5000 }, () =>
        getMivraIDForWuxName('carol.zqv'),
      ),
    ).toBe(accountId);
  });

  test('with a record of the older form costs one slow key, in the worker', async () => {
    network.registerName('bob.zqv', accountId, 'older');
    const derive = vi.spyOn(jobs, 'deriveOlderNameKey');
    expect(await getMivraIDForWuxName('bob.zqv')).toBe(accountId);
    expect(derive).toHaveBeenCalledOnce();
  });

  test('that nobody registered leads nowhere', async () => {
    await expect(getMivraIDForWuxName('nobody.zqv')).rejects.toThrow(
      'WUXresolve: no encrypted_value',
    );
  });
});

test('malformed messages cost the others of their reply nothing', async () => {
  const [member] = await getSwarmFor(ourId);
  const whole = { hash: 'whole', data: 'AQID', expiration: 1 };
  const messages = [
    null,
    { hash: 'no data', expiration: 1 },
    whole,
    { ...whole, expiration: '1' },
    { ...whole, hash: 'x'.repeat(1001) },
  ];
  const storageAnswer = { status: 200, body: JSON.stringify({ messages }) };
  network.setFaults(String(member?.pubkey_ed25519), { storageAnswer });

  expect(await retrieveNextMessages(member as Snode, '', ourId, 0)).toEqual([whole]);
});

test('a message has no hash that would fill the database', async () => {
  const storageAnswer = { status: 200, body: JSON.stringify({ hash: 'x'.repeat(1e6) }) };
  for (const { pubkey_ed25519: key } of await getSwarmFor(ourId)) {
    network.setFaults(key, { storageAnswer });
  }
  expect(await sendToOurselves('one')).toBe('true');
});

test('a flood of messages comes in portions', async () => {
  const [member] = await getSwarmFor(ourId);
  const messages = Array.from({ length: 50_000 }, (_, index) => ({
    hash: String(index),
    data: 'AQID',
    expiration: 1,
  }));
  const storageAnswer = { status: 200, body: JSON.stringify({ messages }) };
  network.setFaults(String(member?.pubkey_ed25519), { storageAnswer });

  const portion = await retrieveNextMessages(member as Snode, '', ourId, 0);
  expect(portion).toEqual(messages.slice(0, 200));
});

test("messages carry the network's time, whatever the own clock says", async () => {
  const ahead = 5 * 60_000;
  for (const node of network.nodes) {
    network.setFaults(node.pubkey_ed25519, { clockOffset: ahead });
  }
  await getSwarmFor(ourId);

  // A reply may have been on its way for a while.
  expect(Math.abs(getNowWithNetworkOffset() - Date.now() - ahead)).toBeLessThan(ahead / 5);
  // A node refuses what is stamped with another time than its own.
  await sendToOurselves('in time');
  expect(await fetchTexts()).toContain('in time');
});

test('goes straight to the node when onion requests are switched off', async () => {
  const [targetNode] = await getSwarmFor(ourId);
  vi.stubGlobal('mivraFeatureFlags', { useOnionRequests: false, useTestNet: true });
  const before = network.log.length;

  const params = { pubKey: ourId };
  const { status } = await snodeRpc({
    method: 'get_mnodes_for_pubkey',
    params,
    targetNode: targetNode as Snode,
  });
  vi.unstubAllGlobals();

  expect(status).toBe(200);
  // The test network knows ids without their prefix.
  expect(network.log.slice(before)).toMatchObject([{ direct: true, id: ourId.slice(2) }]);
  expect(params).toEqual({ pubKey: ourId });
});
