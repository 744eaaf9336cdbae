import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { httpReply, makeSnodes, nodeListEntries } from '../../tests/support/network';
import { type HttpClient, httpClient } from '../shell/http';
import { fetchSnodePoolFromSeedNodeWithRetries } from './seed-nodes';

const SEED = 'http://seed.example:29095';
const snodes = makeSnodes(4);
const goodReply = httpReply({ result: { master_node_states: nodeListEntries(snodes) } });
const request = vi.fn<HttpClient>();

beforeEach(() => {
  vi.useFakeTimers();
  request.mockReset();
  httpClient.fill(request);
});
afterEach(() => {
  vi.useRealTimers();
});

async function fetchPool(seed = SEED) {
  const result = Promise.allSettled([fetchSnodePoolFromSeedNodeWithRetries([seed])]);
  await vi.runAllTimersAsync();
  const [outcome] = await result;
  return outcome.status === 'fulfilled' ? outcome.value : (outcome.reason as Error);
}

test('asks a seed for the active nodes, in the form that seeds know', async () => {
  request.mockResolvedValue(goodReply);

  expect(await fetchPool()).toEqual(expect.arrayContaining(snodes));

  expect(request).toHaveBeenCalledExactlyOnceWith({
    url: 'http://seed.example:29095/json_rpc',
    method: 'POST',
    headers: { 'User-Agent': 'WhatsApp', 'Accept-Language': 'en-us' },
    body: '{"jsonrpc":"2.0","id":"0","method":"get_n_master_nodes","params":{"active_only":true,"ours_only":true,"fields":{"public_ip":true,"storage_port":true,"pubkey_x25519":true,"pubkey_ed25519":true}}}',
    timeoutMs: 5000,
    tls: undefined,
  });
});

test('leaves out nodes that cannot be reached or whose record is broken', async () => {
  const [first, second, third, fourth] = nodeListEntries(snodes);
  const states = [
    first,
    { ...second, public_ip: '0.0.0.0' },
    { ...third, pubkey_x25519: undefined },
    fourth,
    null,
  ];
  request.mockResolvedValue(httpReply({ result: { master_node_states: states } }));

  const pool = await fetchPool();

  expect(pool).toHaveLength(2);
  expect(pool).toEqual(expect.arrayContaining([snodes[0], snodes[3]]));
});

test.each([
  ['another status', httpReply('{}', { status: 201 })],
  [
    'a content type with a charset',
    { ...goodReply, headers: { 'content-type': 'application/json; charset=utf-8' } },
  ],
  ['no JSON', httpReply('<html>')],
  ['no result', httpReply({ result: null })],
  ['no list', httpReply({ result: {} })],
  ['no usable node', httpReply({ result: { master_node_states: [{ public_ip: '0.0.0.0' }] } })],
])('tries again after a reply with %s', async (_, badReply) => {
  request.mockResolvedValueOnce(badReply).mockResolvedValue(goodReply);

  expect(await fetchPool()).toHaveLength(4);
  expect(request).toHaveBeenCalledTimes(2);
});

test('gives up after four attempts, 1, 2 and 4 seconds apart', async () => {
  const times: number[] = [];
  const start = Date.now();
  request.mockImplementation(async () => {
    times.push(Date.now() - start);
    throw new Error('refused');
  });

  expect(await fetchPool()).toEqual(new Error('Failed to contact seed node'));
  expect(times).toEqual([0, 1000, 3000, 7000]);
});

test('sends nothing to an https seed whose certificate it does not know', async () => {
  expect(await fetchPool('https://seed.example')).toBeInstanceOf(Error);
  expect(request).not.toHaveBeenCalled();
});

test('shares one request between simultaneous fetches', async () => {
  request.mockResolvedValue(goodReply);

  const [one, other] = await Promise.all([fetchPool(), fetchPool()]);

  expect(request).toHaveBeenCalledOnce();
  expect(one).toHaveLength(4);
  expect(other).toHaveLength(4);
});
