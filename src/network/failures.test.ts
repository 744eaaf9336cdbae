import { beforeEach, describe, expect, test } from 'vitest';
import { fillPart } from '../../tests/support/fill-part';
import {
  createMemoryNetworkStore,
  type MemoryNetworkStore,
  makeSnodes,
} from '../../tests/support/network';
import { AbortRetryError } from '../core/retry';
import { processOnionRequestErrorAtDestination, processOnionRequestErrorOnPath } from './failures';
import { forgetNetwork, memory } from './memory';
import type { OnionPath, Snode } from './snode';
import { networkSurroundings } from './surroundings';

const ACCOUNT = `c7${'1'.repeat(64)}`;
const CLOCK = 'Your clock is out of sync with the network. Check your clock.';
const NEW_TARGET = '421 handled. Retry this request with a new targetNode';
const SENSELESS_421 = 'status 421 without a final destination or no associatedWith makes no sense';

const snodes = makeSnodes(30);
const at = (index: number) => snodes[index] as Snode;
const keyOf = (index: number) => at(index).pubkey_ed25519;
/** The path that fails, its guard first. */
const [GUARD, RELAY, LAST_RELAY] = [0, 3, 4];
const failingPath = [GUARD, RELAY, LAST_RELAY].map(at);
const OTHER_GUARD = 1;
const paths: OnionPath[] = [failingPath, [at(OTHER_GUARD), at(5), at(6)], [at(2), at(7), at(8)]];
const TARGET = 20;
const SWARM_MEMBER = 21;
const SWARM = [TARGET, SWARM_MEMBER, 22];
const newSwarm = JSON.stringify({ mnodes: [at(23), at(24), at(25)] });
const missing = (index: number) => `Next node not found: ${keyOf(index)}`;
const relayMissing = missing(LAST_RELAY);

let store: MemoryNetworkStore;

beforeEach(() => {
  forgetNetwork();
  memory.snodePool = snodes;
  memory.guardNodes = snodes.slice(0, 3);
  memory.onionPaths = paths;
  store = createMemoryNetworkStore();
  store.swarms.set(ACCOUNT, SWARM.map(keyOf));
  store.guardKeys = [0, 1, 2].map(keyOf);
  fillPart(networkSurroundings, { store });
});

interface Outcome {
  /** Absent when the reply goes back to the caller. */
  error?: string;
  aborts?: true;
  /** Each with one failure. */
  counted?: number[];
  /** Leaves the pool, the paths and the swarm. */
  dropped?: number;
  swarm?: number[];
}

async function expectOutcome(
  judgement: Promise<void>,
  { error, aborts = undefined, counted = [], dropped, swarm = SWARM }: Outcome,
) {
  const thrown = await judgement.then(
    () => undefined,
    reason => reason as Error,
  );
  expect(thrown?.message).toBe(error);
  expect(thrown instanceof AbortRetryError).toBe(aborts === true);

  const failures = [...memory.snodeFailureCount].filter(([, count]) => count > 0);
  expect(failures).toEqual(counted.map(index => [keyOf(index), 1]));
  expect(memory.snodePool).toEqual(snodes.filter(snode => snode !== snodes[dropped ?? -1]));
  expect(await store.getSwarmNodesForPubkey(ACCOUNT)).toEqual(swarm.map(keyOf));
  if (dropped === undefined) {
    expect(memory.onionPaths).toEqual(paths);
  } else {
    expect(memory.onionPaths.flat()).not.toContain(at(dropped));
    expect(memory.onionPaths.map(path => path.length)).toEqual([3, 3, 3]);
  }
}

describe('the status on the path, which nobody sealed, counts against no node', () => {
  const failure = (status: number) => ({
    error: `Bad Path handled. Retry this request. Status: ${status}`,
  });

  test.each<[number, string, Outcome]>([
    [200, 'anything', {}],
    [406, '', { error: CLOCK, aborts: true }],
    [421, newSwarm, failure(421)],
    [500, 'oops', failure(500)],
    [500, 'Kirv Server error', { error: 'Kirv Server error', aborts: true }],
    [502, relayMissing, failure(502)],
  ])('%s %j', async (httpStatusCode, text, outcome) => {
    // The path is looked at already.
    memory.suspectedGuards.add(keyOf(GUARD));
    const judge = async () =>
      processOnionRequestErrorOnPath({
        httpStatusCode,
        text,
        nodePath: failingPath,
        destinationEd25519: keyOf(TARGET),
        associatedWith: ACCOUNT,
      });
    await expectOutcome(judge(), outcome);
  });
});

describe('the status at a storage node', () => {
  test.each<[number | undefined, string, Outcome]>([
    [200, 'anything', {}],
    [400, 'bad request', {}],
    [406, '', { error: CLOCK, aborts: true }],
    [421, '', { error: NEW_TARGET, aborts: true, counted: [TARGET], swarm: [] }],
    // It could lead all our messages to nodes of its own.
    [421, newSwarm, { error: NEW_TARGET, aborts: true, counted: [TARGET], swarm: [] }],
    [400, 'Kirv Server error', { error: 'Kirv Server error', aborts: true }],
    [
      502,
      missing(SWARM_MEMBER),
      {
        error: 'Bad Path handled. Retry this request with another targetNode. Status: 502',
        aborts: true,
        dropped: SWARM_MEMBER,
        swarm: [TARGET, 22],
      },
    ],
    [
      500,
      'oops',
      { error: 'Bad Path handled. Retry this request. Status: 500', counted: [TARGET] },
    ],
    [
      502,
      relayMissing,
      { error: 'Bad Path handled. Retry this request. Status: 502', counted: [TARGET] },
    ],
    [
      undefined,
      '',
      { error: 'Bad Path handled. Retry this request. Status: undefined', counted: [TARGET] },
    ],
  ])('%s %j', async (statusCode, body, outcome) => {
    const judgement = processOnionRequestErrorAtDestination({
      statusCode,
      body,
      destinationEd25519: keyOf(TARGET),
      associatedWith: ACCOUNT,
    });
    await expectOutcome(judgement, outcome);
  });
});

test.each<[number | undefined, string, Outcome]>([
  [undefined, '', {}],
  [401, 'no token', {}],
  [500, relayMissing, {}],
  [406, '', { error: CLOCK, aborts: true }],
  [421, newSwarm, { error: SENSELESS_421 }],
  [500, 'Kirv Server error', { error: 'Kirv Server error', aborts: true }],
])('the status %s %j of a server counts against no node', async (statusCode, body, outcome) => {
  await expectOutcome(processOnionRequestErrorAtDestination({ statusCode, body }), outcome);
});

test('a storage node leaves swarm, pool and path at its third failure', async () => {
  const answers500 = () =>
    processOnionRequestErrorAtDestination({
      statusCode: 500,
      body: '',
      destinationEd25519: keyOf(TARGET),
      associatedWith: ACCOUNT,
    }).catch(() => undefined);

  await answers500();
  await answers500();
  expect(memory.snodePool).toContain(at(TARGET));

  await answers500();
  expect(memory.snodePool).not.toContain(at(TARGET));
  expect(store.swarms.get(ACCOUNT)).toEqual([21, 22].map(keyOf));
  expect(memory.snodeFailureCount.get(keyOf(TARGET))).toBe(0);
});

test('a guard leaves only the swarm, whatever others say of it', async () => {
  store.swarms.set(ACCOUNT, [GUARD, TARGET].map(keyOf));
  await processOnionRequestErrorAtDestination({
    statusCode: 502,
    body: missing(GUARD),
    destinationEd25519: keyOf(TARGET),
    associatedWith: ACCOUNT,
  }).catch(() => undefined);

  expect(store.swarms.get(ACCOUNT)).toEqual([keyOf(TARGET)]);
  expect(memory.snodePool).toEqual(snodes);
  expect(memory.onionPaths).toEqual(paths);
});
