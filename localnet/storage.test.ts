/*
 * Sends storage calls to a local network of twelve nodes and checks the replies, the request log
 * and what the nodes still hold. Most calls go through `ask`, which picks a swarm member and sends
 * a JSON-RPC request along a random path; `postTo` reaches a node directly where a path would get
 * in the way. The network and its log are shared by the tests, while a fresh account before each
 * one keeps their messages apart. `message` and `signedRetrieve` build params for that account,
 * and `changes` spoil or replace single fields.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import storageRequest from '../tests/vectors/storage-request.json';
import { type LocalNetwork, startLocalNetwork } from './index';
import { hashOfName } from './names';
import {
  type Account,
  askNode,
  failedMembers,
  newAccount,
  postTo,
  randomPath,
  rpc,
} from './test-client';

let network: LocalNetwork;
let account: Account;

beforeAll(async () => {
  network = await startLocalNetwork({ nodes: 12 });
});
beforeEach(() => {
  account = newAccount();
});
afterAll(() => network.close());

/** Asks a member of the swarm through a random path. */
async function ask(method: string, params: object, id = account.id, member = 0) {
  // `slice(member)` moves the member with that index to the front, so an index past the end leaves
  // `target` undefined.
  const [target] = network.swarmOf(id).slice(member);
  if (!target) {
    throw new Error('The swarm has no such member');
  }
  // The target is kept out of the path, so it never relays a request to itself. `reply` is the
  // opened answer of the target, so its status is that of the storage call and not that of the
  // HTTP exchange with the first node.
  const { reply } = await askNode(randomPath(network, target), target, rpc(method, params));
  return { status: reply?.status, body: String(reply?.body) };
}

/**
 * Random data gives each message a hash of its own, because the hash is taken from id, namespace
 * and data, not from the time. The numbers travel as text, as `store` demands.
 */
const message = (changes: object = {}) => ({
  pubKey: account.id,
  ttl: '60000',
  timestamp: `${Date.now()}`,
  data: Buffer.from(`${Math.random()}`).toString('base64'),
  isSyncMessage: false,
  messageId: 'a message',
  namespace: 0,
  ...changes,
});

/**
 * The signed text is the one for namespace 0, and `changes` are applied after signing, so `{
 * namespace: 5 }` no longer fits the signature. A late time must be passed as `timestamp`: inside
 * `changes` it would break the signature and give 400 instead of 406.
 */
function signedRetrieve(changes: object = {}, timestamp = Date.now()) {
  return {
    timestamp,
    signature: account.sign(`retrieve${timestamp}`),
    pubkey_ed25519: account.ed25519Key,
    pubKey: account.id,
    lastHash: '',
    namespace: 0,
    ...changes,
  };
}

async function store(changes: object = {}): Promise<string> {
  return JSON.parse((await ask('store', message(changes))).body).hash;
}

/**
 * Reads from one chosen member, which shows whether a change reached the others of the swarm too.
 */
async function hashesAt(member: number, changes: object = {}): Promise<string[]> {
  const { body } = await ask('retrieve', signedRetrieve(changes), account.id, member);
  return JSON.parse(body).messages.map(({ hash }: { hash: string }) => hash);
}

const requests = storageRequest.cases.filter(({ op }) => op !== 'answer');

test.each(requests)('the signature of a known request holds: $name', async known => {
  const { op, account_id, params } = known;
  // These requests are old: where they carry their time, only that is wrong with them.
  const right = 'timestamp' in known ? 406 : 200;
  // The node checks the signature before the clock, so 406 proves a valid signature just as 200
  // does.
  expect(await ask(op, { ...params }, account_id)).toMatchObject({ status: right });
  const signature = account.sign('something else');
  // This signature has the right form but another key and text behind it, so the refusal must come
  // from the signature itself, before the time is looked at.
  expect(await ask(op, { ...params, signature }, account_id)).toMatchObject({ status: 400 });
});

const answers = storageRequest.cases.filter(({ op }) => op === 'answer');

test.each(answers)('the proofs of a known deletion are judged as clients do: $name', known => {
  const { account_id, timestamp, messages, swarm = {}, failed } = known;
  // A case with a timestamp was signed over that time, one without it over its joined message
  // hashes.
  const subject = `${account_id}${timestamp ?? messages?.join('')}`;
  expect(failedMembers(swarm, subject)).toEqual(failed);
});

test('members of a swarm answer with the same message after one was stored', async () => {
  const sent = message();
  const stored = JSON.parse((await ask('store', sent)).body);
  expect(stored).toEqual({ hash: expect.any(String), t: expect.any(Number), hf: [18, 1] });
  for (const member of [0, 1]) {
    const { body } = await ask('retrieve', signedRetrieve(), account.id, member);
    // The expiration counts from the node's clock at storing: with a ttl of 60000 it is `t` plus
    // 60,000, whatever timestamp the sender gave.
    expect(JSON.parse(body)).toEqual({
      messages: [
        {
          hash: stored.hash,
          data: sent.data,
          timestamp: Number(sent.timestamp),
          expiration: stored.t + 60_000,
        },
      ],
      t: expect.any(Number),
      hf: [18, 1],
    });
  }
});

test('a message sent again is kept once, and the last hash leaves out what came before', async () => {
  const sent = message();
  const first = JSON.parse((await ask('store', sent)).body).hash;
  expect(JSON.parse((await ask('store', sent)).body).hash).toBe(first);
  const second = await store();
  expect(await hashesAt(1)).toEqual([first, second]);
  expect(await hashesAt(1, { lastHash: first })).toEqual([second]);
  // An unknown last hash leaves nothing out, so a client whose last message is gone still gets the
  // whole list.
  expect(await hashesAt(1, { lastHash: 'unknown' })).toEqual([first, second]);
});

test('a closed group has a namespace of its own, read without a signature', async () => {
  const hash = await store({ namespace: -10 });
  const unsigned = { pubKey: account.id, lastHash: '', namespace: -10 };
  expect(JSON.parse((await ask('retrieve', unsigned)).body).messages).toMatchObject([{ hash }]);
  // Without changes the read asks for namespace 0, where the group's message must not appear.
  expect(await hashesAt(0)).toEqual([]);
});

test('a message goes when its life is over', async () => {
  await store({ ttl: '1' });
  // With a ttl of 1 the message expires one millisecond after storing, so five are enough.
  await new Promise(resolve => setTimeout(resolve, 5));
  expect(await hashesAt(0)).toEqual([]);
});

const MINUTES_AGO = () => Date.now() - 120_000;

// The params are functions because this table is built before `beforeEach` has set an account. The
// 14-day row is one millisecond above the limit of 1,209,600,000.
test.each<[string, string, () => object, number]>([
  [
    'an account read without a signature',
    'retrieve',
    () => ({ pubKey: account.id, lastHash: '' }),
    400,
  ],
  [
    'a wrong signature',
    'retrieve',
    () => signedRetrieve({ signature: account.sign('retrieve') }),
    400,
  ],
  [
    "another account's key",
    'retrieve',
    () => signedRetrieve({ pubkey_ed25519: newAccount().ed25519Key }),
    400,
  ],
  [
    'a signature for namespace 0 in another',
    'retrieve',
    () => signedRetrieve({ namespace: 5 }),
    400,
  ],
  ['a late retrieve', 'retrieve', () => signedRetrieve({}, MINUTES_AGO()), 406],
  ['a late message', 'store', () => message({ timestamp: `${MINUTES_AGO()}` }), 406],
  [
    "a late copy for one's own devices",
    'store',
    () => message({ timestamp: `${MINUTES_AGO()}`, isSyncMessage: true }),
    200,
  ],
  ['a time that is not text', 'store', () => message({ timestamp: Date.now() }), 400],
  ['a life of more than 14 days', 'store', () => message({ ttl: '1209600001' }), 400],
  ['data that is not base64', 'store', () => message({ data: 'a-b_' }), 400],
  ['an id of the wrong length', 'store', () => message({ pubKey: 'c7ab' }), 400],
  ['a method that no node knows', 'fetch', () => ({}), 400],
  ['a method that every object has', 'constructor', () => ({}), 400],
])('%s gets its status', async (_, method, params, status) => {
  expect(await ask(method, params())).toMatchObject({ status });
  // The log grows across tests, so only the last entry of this method belongs to the request just
  // sent. Even an unknown method is logged under its own name, since the node reads the name
  // before it refuses.
  const entry = network.log.findLast(({ method: seen }) => seen === method);
  expect(entry).toMatchObject({ status, direct: false });
  expect(entry?.reason === undefined).toBe(status === 200);
});

test('each member proves what it deleted, and one that is away is told of', async () => {
  const { id, ed25519Key } = account;
  const [first, second] = [await store(), await store()];
  const [present, away] = network.swarmOf(id);
  network.setFaults(`${away?.pubkey_ed25519}`, { drop: true });
  // Not through a path, which might hold the node that is away.
  const request = rpc('delete', {
    pubkey: id,
    pubkey_ed25519: ed25519Key.toUpperCase(),
    messages: [first],
    signature: account.sign(`delete${first}`),
  });
  const some = await postTo(present, '/storage_rpc/v1', request);
  // Calling without faults brings the node back; it still holds the first message, because the
  // deletion skipped it.
  network.setFaults(`${away?.pubkey_ed25519}`);
  const { swarm } = JSON.parse(some.text);
  expect(Object.keys(swarm)).toEqual(network.swarmOf(id).map(node => node.pubkey_ed25519));
  // The signed text is id, requested hashes and deleted hashes, so here the first hash occurs
  // twice for a member that had the message.
  expect(failedMembers(swarm, `${id}${first}`)).toEqual([away?.pubkey_ed25519]);
  expect(await hashesAt(0)).toEqual([second]);

  const { timestamp } = JSON.parse((await ask('info', {})).body);
  const all = await ask('delete_all', {
    pubkey: id,
    pubkey_ed25519: ed25519Key.toUpperCase(),
    timestamp,
    signature: account.sign(`delete_all${timestamp}`),
  });
  expect(failedMembers(JSON.parse(all.body).swarm, `${id}${timestamp}`)).toEqual([]);
  // Member 1 was away during the first deletion, so an empty list shows that it removed both
  // messages now.
  expect(await hashesAt(1)).toEqual([]);
});

test('a node that lost an id to another swarm names the new one, which has the messages', async () => {
  const hash = await store();
  const [before] = network.swarmOf(account.id);
  network.moveSwarm(account.id);
  // `ask` would look up the new swarm, so the old member has to be asked directly.
  const reply = await postTo(before, '/storage_rpc/v1', rpc('retrieve', signedRetrieve()));
  expect(reply.status).toBe(421);
  expect(JSON.parse(reply.text).mnodes).toEqual(network.swarmOf(account.id));
  expect(await hashesAt(0)).toEqual([hash]);
});

test('nodes know each other, the swarm of an id and the records of names', async () => {
  const fields = { public_ip: true, storage_port: true, pubkey_x25519: true, pubkey_ed25519: true };
  const list = await ask('torviad_request', { endpoint: 'get_master_nodes', params: { fields } });
  expect(JSON.parse(list.body).result.master_node_states).toEqual(
    network.nodes.map(({ ip, port, ...keys }) => ({ public_ip: ip, storage_port: port, ...keys })),
  );
  const swarm = await ask('get_mnodes_for_pubkey', { pubKey: account.id });
  expect(JSON.parse(swarm.body).mnodes).toEqual(network.swarmOf(account.id));

  // The name is registered with a capital letter and resolved without it, so case must not matter.
  network.registerName('Carol.zqv', account.id);
  const resolve = async (name: string) => {
    const params = { type: 0, name_hash: hashOfName(name) };
    const { body } = await ask('torviad_request', { endpoint: 'vyn_resolve', params });
    return JSON.parse(body).result;
  };
  expect(await resolve('carol.zqv')).toEqual({
    encrypted_value: expect.any(String),
    nonce: expect.stringMatching(/^[0-9a-f]{48}$/),
  });
  expect(await resolve('dave.zqv')).toEqual({});
});
