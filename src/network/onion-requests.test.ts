import {
  afterAll,
  beforeAll,
  beforeEach,
  describe,
  expect,
  onTestFinished,
  test,
  vi,
} from 'vitest';
import { type Faults, type LocalNetwork, startLocalNetwork } from '../../localnet';
import { connectionError } from '../../tests/support/network';
import { joinNetwork } from '../../tests/support/network-client';
import { makeIdentity } from '../../tests/support/peer';
import { DURATION } from '../core/constants';
import { toHex } from '../core/encoding';
import { AbortRetryError } from '../core/retry';
import { type HttpRequest, httpClient } from '../shell/http';
import { nodeHttpClient } from '../shell/main/http-client';
import { isLineSilent } from './failures';
import { memory } from './memory';
import { mivraOnionFetch, sendOnionRequestHandlingSnodeEject } from './onion-requests';
import { getOnionPath } from './paths';
import { sendViaOnionToNonSnode } from './server-requests';
import type { OnionPath, Snode } from './snode';

let network: LocalNetwork;
let ourId: string;
let path: OnionPath;
let target: Snode;
let body: string;

beforeAll(async () => {
  network = await startLocalNetwork();
  network.serve('files.test', ({ endpoint }) =>
    endpoint === 'forbidden'
      ? { status_code: 401 }
      : { status_code: 200, body: `{"asked":"${endpoint}"}` },
  );
});
afterAll(() => network.close());

beforeEach(async () => {
  network.repairNodes();
  httpClient.fill(nodeHttpClient);
  // What the last test left behind would count here.
  await expect.poll(() => memory.suspectedGuards.size).toBe(0);
  const identity = await makeIdentity();
  ourId = toHex(identity.pubKey);
  joinNetwork(network, identity);
  path = await getOnionPath();
  target = network.nodes.find(
    node => !memory.onionPaths.flat().some(({ ip }) => ip === node.ip),
  ) as Snode;
  body = JSON.stringify({
    jsonrpc: '2.0',
    id: '0',
    method: 'get_mnodes_for_pubkey',
    params: { pubKey: ourId },
  });
});

const setFaults = (node: Snode | undefined, faults: Faults) =>
  network.setFaults(String(node?.pubkey_ed25519), faults);

const countedNodes = () => [...memory.snodeFailureCount].filter(([, count]) => count > 0).length;

const sendOnce = (abortHandle?: AbortSignal, snode = target) =>
  sendOnionRequestHandlingSnodeEject({
    nodePath: path,
    destination: { kind: 'snode', snode, body },
    abortHandle,
  });

test('a request passes the three nodes of its path, and the target answers', async () => {
  const before = network.log.length;

  const reply = await sendOnce();

  expect(reply.status).toBe(200);
  expect(JSON.parse(String(reply.body)).mnodes).not.toHaveLength(0);
  const hops = network.log.slice(before).map(({ node }) => node);
  expect(hops.sort()).toEqual([...path, target].map(node => node.pubkey_ed25519).sort());
});

test.each<[string, Faults, string]>([
  ['no text', { answer: { status: 200 } }, 'Target node return empty ciphertext'],
  ['a text that is no reply', { answer: { status: 200, text: 'AAAA' } }, 'Ciphertext decode error'],
  ['nothing at all', { drop: true }, 'Bad Path handled. Retry this request. Status: 8888'],
])('a guard that answers %s fails the attempt', async (_, faults, message) => {
  setFaults(path[0], faults);

  const error = await sendOnce().catch(reason => reason);

  expect(error.message).toBe(message);
  expect(error).not.toBeInstanceOf(AbortRetryError);
});

test('while a path owes a reply for long, other requests take other paths', async () => {
  setFaults(path[1], { delay: DURATION.HOURS });
  const abort = new AbortController();
  const request = expect(sendOnce(abort.signal)).rejects.toThrow('aborted');
  await expect.poll(() => memory.lateGuards.size).toBe(1);

  const choosePaths = () => Promise.all(Array.from({ length: 50 }, () => getOnionPath()));
  expect(await choosePaths()).not.toContain(path);
  abort.abort();
  await request;
  expect(await choosePaths()).not.toContain(path);
  setFaults(path[1], {});
  await sendOnce();
  expect(await choosePaths()).toContain(path);
});

test('what was asked before the computer slept is asked anew soon after', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.stubGlobal('getUptime', Date.now);
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const post = vi.fn(nodeHttpClient).mockImplementationOnce(({ signal }) => {
    vi.setSystemTime(Date.now() + DURATION.HOURS);
    return new Promise((_, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    );
  });
  httpClient.fill(post);
  expect(await mivraOnionFetch({ targetNode: target, body })).toHaveProperty('status', 200);
});

test('a node that fails over every path changes none', async () => {
  const { onionPaths } = memory;
  setFaults(target, { answer: { status: 500 } });
  for (const _call of ['first', 'second']) {
    await expect(mivraOnionFetch({ targetNode: target, body })).rejects.toThrow('Bad Path');
  }
  await expect.poll(() => memory.suspectedGuards.size).toBe(0);
  expect(memory.onionPaths).toEqual(onionPaths);
});

test('a request that is outdated by its second attempt does not leave again', async () => {
  setFaults(target, { answer: { status: 500 } });
  const mayLeave = vi.fn(async () => false).mockResolvedValueOnce(true);
  const before = network.log.length;
  await expect(mivraOnionFetch({ targetNode: target, body, mayLeave })).rejects.toThrow('outdated');
  const asked = network.log.slice(before).filter(({ node }) => node === target.pubkey_ed25519);
  expect(asked).toHaveLength(1);
});

test('three guards that miss every next node do not keep us from the network for long', async () => {
  const guards = memory.guardNodes;
  for (const guard of guards) {
    setFaults(guard, { nextNodeMissing: true });
  }

  await expect.poll(() => mivraOnionFetch({ targetNode: target, body })).toHaveProperty('status');
  expect(guards.every(guard => memory.guardNodes.includes(guard))).toBe(false);
});

test('silent relays on all paths give way to others, and the guards stay', async () => {
  const { guardNodes, onionPaths: silentPaths } = memory;
  httpClient.fill(async request => {
    if (request.url.endsWith('/onion_req/v2') && memory.onionPaths === silentPaths) {
      throw connectionError('ETIMEDOUT');
    }
    return nodeHttpClient(request);
  });

  await expect.poll(() => mivraOnionFetch({ targetNode: target, body })).toHaveProperty('status');
  expect(memory.guardNodes).toEqual(guardNodes);
});

test('relays that spoil all replies give way to others, and the guards stay', async () => {
  const { guardNodes, onionPaths: spoilingPaths } = memory;
  httpClient.fill(async request => {
    const response = await nodeHttpClient(request);
    const isSpoilt = request.url.endsWith('/onion_req/v2') && memory.onionPaths === spoilingPaths;
    return isSpoilt ? { ...response, body: new Uint8Array(100) } : response;
  });

  expect(await mivraOnionFetch({ targetNode: target, body })).toHaveProperty('status');
  expect(memory.guardNodes).toEqual(guardNodes);
});

test('a guard that spoils a reply is given no room for long ones while we try it out', async () => {
  const post = vi.fn(async (request: HttpRequest) => {
    const response = await nodeHttpClient(request);
    const isSpoilt = request.url === `https://${path[0]?.ip}:${path[0]?.port}/onion_req/v2`;
    return isSpoilt ? { ...response, body: new Uint8Array(100) } : response;
  });
  httpClient.fill(post);

  await expect(sendOnce()).rejects.toThrow('Ciphertext decode error');
  await expect.poll(() => memory.suspectedGuards.size).toBe(0);
  expect(memory.guardNodes).not.toContain(path[0]);
  expect(post.mock.calls.filter(([{ maxBodyBytes }]) => !maxBodyBytes)).toHaveLength(1);
});

test('an aborted request ends at once and counts against no node', async () => {
  setFaults(path[0], { delay: 60_000 });
  const abort = new AbortController();
  setTimeout(() => abort.abort(), 20);

  await expect(sendOnce(abort.signal)).rejects.toEqual(new AbortRetryError('Request got aborted'));
  expect(countedNodes()).toBe(0);
});

test.each([
  ['guard', 0],
  ['relay', 1],
])('a dead %s does not keep requests from their target', async (_, position) => {
  setFaults(path[position], { drop: true });

  for (let call = 0; call < 10; call += 1) {
    expect(await mivraOnionFetch({ targetNode: target, body })).toMatchObject({ status: 200 });
  }
});

test('a wrong clock ends the request after one attempt, in words for the user', async () => {
  setFaults(target, { storageAnswer: { status: 406 } });
  const before = network.log.length;

  await expect(mivraOnionFetch({ targetNode: target, body })).rejects.toEqual(
    new AbortRetryError('Your clock is out of sync with the network. Check your clock.'),
  );
  expect(network.log.slice(before).filter(({ method }) => method !== 'relay')).toHaveLength(1);
});

test('a machine without network is told from failing nodes', async () => {
  httpClient.fill(async () => {
    throw Object.assign(new Error('connect ENETUNREACH 127.0.0.1'), { code: 'ENETUNREACH' });
  });

  await expect(mivraOnionFetch({ targetNode: target, body })).rejects.toThrow(
    'ENETUNREACH: No network connection.',
  );
  expect(countedNodes()).toBe(0);
});

describe('a target is not to blame', () => {
  let isLineUp: boolean;
  beforeEach(() => {
    isLineUp = false;
  });

  /** The search for the fault finds the line up again. */
  const expectNoBlame = async (sending: Promise<unknown>) => {
    await expect(sending).rejects.toThrow('Bad Path');
    await expect.poll(() => memory.suspectedGuards.size).toBe(0);
    expect(countedNodes()).toBe(0);
  };

  test('for a connection that failed', async () => {
    httpClient.fill(async request => {
      if (isLineUp) {
        return nodeHttpClient(request);
      }
      isLineUp = true;
      throw connectionError('EHOSTUNREACH');
    });
    await expectNoBlame(sendOnce());
  });

  test('for what was given up because no guard answered', async () => {
    httpClient.fill(async request => {
      const { signal } = request;
      if (isLineUp) {
        return nodeHttpClient(request);
      }
      if (!signal) {
        throw connectionError('ETIMEDOUT');
      }
      return new Promise((_, reject) =>
        signal.addEventListener('abort', () => reject(signal.reason)),
      );
    });
    const sending = expectNoBlame(sendOnce());
    await expect.poll(isLineSilent).toBe(true);
    isLineUp = true;
    await sending;
  });
});

test('a line that drops connections for a moment costs no guard its place', async () => {
  const { guardNodes } = memory;
  let dropped = 0;
  httpClient.fill(async request => {
    if (request.url.endsWith('/onion_req/v2') && dropped < 12) {
      dropped += 1;
      throw connectionError('ECONNRESET');
    }
    return nodeHttpClient(request);
  });

  await expect(sendOnce()).rejects.toThrow('Bad Path');
  await expect.poll(() => memory.suspectedGuards.size).toBe(0);
  expect(memory.guardNodes).toBe(guardNodes);
});

const ask = (url: string, key = network.configuration.fileServer.publicKey) =>
  sendViaOnionToNonSnode(key, new URL(url), {});

test('a server answers through the last relay; its refusals are answers too', async () => {
  expect(await ask('http://files.test/files?x=1')).toMatchObject({
    result: { status_code: 200 },
    txtResponse: '{"asked":"files?x=1"}',
    response: { asked: 'files?x=1' },
  });
  expect(await ask('http://files.test/forbidden')).toMatchObject({ result: { status_code: 401 } });
  expect(countedNodes()).toBe(0);
});

test('a server that two relays cannot reach is asked no further', async () => {
  const before = network.log.length;

  expect(await ask('http://nowhere.test/rooms')).toBeUndefined();
  const toServer = network.log.slice(before).filter(({ next }) => next === 'nowhere.test');
  expect(new Set(toServer.map(({ node }) => node)).size).toBe(2);
  expect(toServer).toHaveLength(2);
  expect(countedNodes()).toBe(0);
});

test.each<[string, Faults]>([
  ['the server is gone', { answer: { status: 502 } }],
  ['our clock is wrong', { answer: { status: 406 } }],
  ['the server failed', { answer: { status: 500, text: 'Kirv Server error' } }],
])('one relay that claims that %s keeps us from no server', async (_, faults) => {
  setFaults(path[2], faults);

  const replies = await Promise.all(
    Array.from({ length: 20 }, () => ask('http://files.test/files')),
  );
  expect(replies).not.toContain(undefined);
});

test('a server key that is none counts against no node', async () => {
  const post = vi.fn();
  httpClient.fill(post);

  expect(await ask('http://files.test/files', '0'.repeat(64))).toBeUndefined();
  expect(post).not.toHaveBeenCalled();
  expect(countedNodes()).toBe(0);
});

test('a silent server changes no path', async () => {
  const { guardNodes, onionPaths } = memory;
  let requests = 0;
  httpClient.fill(async request => {
    requests += 1;
    if (request.url.endsWith('/onion_req/v2') && requests === 1) {
      throw connectionError('ETIMEDOUT');
    }
    return nodeHttpClient(request);
  });

  await ask('http://files.test/files');
  await expect.poll(() => memory.suspectedGuards.size).toBe(0);

  expect(memory.guardNodes).toBe(guardNodes);
  expect(memory.onionPaths).toBe(onionPaths);
  expect(countedNodes()).toBe(0);
});
