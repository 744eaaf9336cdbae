/** The storage calls that a service node answers, as strictly as clients must expect of it. */
import { accountKeyOf, isSignedBy, sign } from './keys';
import { hashOfMessage } from './messages';
import type { Network } from './network';
import { nodeStates, type ServiceNode } from './nodes';
import {
  base64In,
  idIn,
  numberIn,
  type Params,
  parseRecord,
  Refusal,
  recordIn,
  textIn,
} from './params';

/** The network's version, which clients learn from the replies to store and retrieve. */
const HARD_FORK = [18, 1];

/** The one namespace that is read without a signature: closed groups have no key to sign with. */
const CLOSED_GROUP_NAMESPACE = -10;

/**
 * In milliseconds and in both directions; a difference of exactly 60,000 still passes.
 */
const MOST_CLOCK_DIFFERENCE = 60_000;
/**
 * 1,209,600,000 milliseconds, a value that is itself allowed.
 */
const LONGEST_LIFE = 14 * 24 * 60 * 60 * 1000;

export interface StorageReply {
  readonly status: number;
  readonly body: string;
}

/**
 * What one request hands to its method. `now` is read once per call, so checks, expiration and the
 * `t` of the reply agree.
 */
interface Call {
  readonly network: Network;
  readonly node: ServiceNode;
  /** The node's clock. */
  readonly now: number;
  readonly params: Params;
}

const METHODS: Readonly<Record<string, (call: Call) => object>> = {
  store,
  retrieve,
  info: ({ now }) => ({ timestamp: now }),
  delete: deleteMessages,
  delete_all: deleteAll,
  // Does not check the swarm, so a node also answers for ids that it does not hold itself.
  get_mnodes_for_pubkey: call => ({
    mnodes: call.network.swarms.of(idIn(call.params, 'pubKey')).map(({ record }) => record),
    ...stamp(call.now),
  }),
  torviad_request: askChain,
};

/**
 * Parses one JSON-RPC text, runs its method and logs the outcome. A `Refusal` thrown at any depth
 * becomes a reply with its status; other errors are passed on to the caller without a log entry.
 */
export function answerStorageCall(
  network: Network,
  node: ServiceNode,
  text: string,
  direct: boolean,
): StorageReply {
  // `reply` reads both variables when it is called, so the log shows as much as was parsed: text
  // that cannot be read stays "unread" with no subject.
  let method = 'unread';
  let params: Params = {};
  const reply = (status: number, body: string, reason?: string): StorageReply => {
    network.log.add({
      node: node.name,
      method,
      status,
      direct,
      ...(reason !== undefined && { reason }),
      ...subjectOf(params),
    });
    return { status, body };
  };
  try {
    const request = parseRecord(text);
    method = textIn(request, 'method');
    params = recordIn(request, 'params');
    // `hasOwn` keeps out names that every object inherits: "constructor" would otherwise find a
    // function here.
    const call = Object.hasOwn(METHODS, method) && METHODS[method];
    if (request.jsonrpc !== '2.0' || !call) {
      throw new Refusal(400, 'not a JSON-RPC 2.0 request of a known method');
    }
    const { storageAnswer, clockOffset = 0 } = node.faults;
    // A fault on demand replaces the answer only for well-formed requests of a known method, and
    // the method itself does not run, so nothing is stored or deleted.
    if (storageAnswer) {
      return reply(storageAnswer.status, storageAnswer.body ?? '', 'a fault on demand');
    }
    const result = call({ network, node, params, now: Date.now() + clockOffset });
    return reply(200, JSON.stringify(result));
  } catch (error) {
    if (error instanceof Refusal) {
      return reply(error.status, error.body, error.message);
    }
    throw error;
  }
}

/**
 * Checks the request, then hands the message to the swarm as a whole and not just to this node.
 */
function store(call: Call): object {
  const { network, now, params } = call;
  const id = idIn(params, 'pubKey');
  checkSwarm(call, id);
  const timestamp = digitsIn(params, 'timestamp');
  // A copy for one's own devices keeps the time of the message that it copies.
  if (params.isSyncMessage !== true || timestamp > now) {
    // Reached by ordinary messages and by copies dated in the future, so a copy may be old but not
    // more than a minute ahead.
    checkClock(call, timestamp);
  }
  const life = digitsIn(params, 'ttl');
  if (life === 0 || life > LONGEST_LIFE) {
    throw new Refusal(400, `"ttl" is not between 1 and ${LONGEST_LIFE}`);
  }
  const namespace = namespaceIn(params);
  const data = base64In(params, 'data');
  // The time is no part of the hash, so sending the same data again to the same id and namespace
  // gives the same hash.
  const hash = hashOfMessage(id, namespace, data);
  const message = { hash, id, namespace, data, timestamp, expiration: now + life };
  network.swarms.keep(message);
  network.journal?.write({ message });
  return { hash, ...stamp(now) };
}

function retrieve(call: Call): object {
  const { node, now, params } = call;
  const id = idIn(params, 'pubKey');
  checkSwarm(call, id);
  const namespace = namespaceIn(params);
  // A closed group may be read unsigned, but a signature that is sent along must still hold.
  if (namespace !== CLOSED_GROUP_NAMESPACE || 'signature' in params) {
    const timestamp = numberIn(params, 'timestamp');
    // Namespace 0 is left out of the signed text: at time 1700000000000 it is
    // "retrieve1700000000000", and for namespace 5 "retrieve51700000000000". The signature comes
    // before the clock, so a request that is both forged and late gets 400.
    checkSignature(params, id, `retrieve${namespace === 0 ? '' : namespace}${timestamp}`);
    checkClock(call, timestamp);
  }
  const messages = node.messages.after(id, namespace, textIn(params, 'lastHash'));
  return {
    messages: messages.map(({ hash, data, timestamp, expiration }) => ({
      hash,
      data,
      timestamp,
      expiration,
    })),
    ...stamp(now),
  };
}

function deleteMessages(call: Call): object {
  const id = idIn(call.params, 'pubkey');
  checkSwarm(call, id);
  const hashes = call.params.messages;
  if (!Array.isArray(hashes) || !hashes.every(hash => typeof hash === 'string')) {
    throw new Refusal(400, '"messages" is not a list of hashes');
  }
  // The hashes are signed in the order sent, without separators. No time is involved, so an old
  // request stays valid.
  checkSignature(call.params, id, `delete${hashes.join('')}`);
  return deleteFromSwarm(call, id, hashes.join(''), () => hashes);
}

function deleteAll(call: Call): object {
  const id = idIn(call.params, 'pubkey');
  checkSwarm(call, id);
  const timestamp = numberIn(call.params, 'timestamp');
  checkSignature(call.params, id, `delete_all${timestamp}`);
  checkClock(call, timestamp);
  // Each member is asked for its own hashes, because members may hold different messages.
  return deleteFromSwarm(call, id, `${timestamp}`, member =>
    member.messages.allOf(id).map(({ hash }) => hash),
  );
}

/** Each member proves what it deleted with a signature of its own. */
function deleteFromSwarm(
  { network, params }: Call,
  id: string,
  subject: string,
  hashesAt: (member: ServiceNode) => string[],
): object {
  const swarm: Record<string, object> = {};
  const deletedAnywhere = new Set<string>();
  for (const member of network.swarms.of(id)) {
    const { drop, answer, storageAnswer } = member.faults;
    // A dropped member counts as 504; otherwise the status of its fault is reported. Such a member
    // keeps its messages.
    const failure = drop ? { status: 504 } : (answer ?? storageAnswer);
    if (failure) {
      const reason = 'the node did not answer as it should';
      swarm[member.name] = { failed: true, code: failure.status, reason };
      continue;
    }
    const deleted = member.messages.delete(id, hashesAt(member));
    deleted.forEach(hash => void deletedAnywhere.add(hash));
    // Uses `pubkey` as the client sent it, since the client rebuilds this text from its own id,
    // the subject and the `deleted` list in the same order.
    const signature = sign(`${params.pubkey}${subject}${deleted.join('')}`, member.ed25519);
    swarm[member.name] = { deleted, signature };
  }
  // The set names a hash once, even if several members deleted it.
  network.journal?.write({ deleted: [...deletedAnywhere] });
  return { swarm };
}

/** Questions that the node hands to the chain daemon beside it. */
function askChain({ network, now, params }: Call): object {
  const question = recordIn(params, 'params');
  switch (params.endpoint) {
    case 'get_master_nodes': {
      const states = nodeStates(network.nodes, question.fields);
      return { result: { master_node_states: states }, ...stamp(now) };
    }
    case 'vyn_resolve': {
      if (question.type !== 0) {
        throw new Refusal(400, '"type" is not 0, the type of account names');
      }
      // An unregistered name gives an empty result with status 200, not a refusal.
      return { result: network.names.get(textIn(question, 'name_hash')) ?? {}, ...stamp(now) };
    }
    default:
      throw new Refusal(400, '"endpoint" is not known');
  }
}

function stamp(now: number): object {
  return { t: now, hf: HARD_FORK };
}

/**
 * Runs before signature and clock checks, so a client at the wrong node learns the right members
 * from the 421 body whatever else its request holds.
 */
function checkSwarm({ network, node, now }: Call, id: string): void {
  const swarm = network.swarms.of(id);
  if (!swarm.includes(node)) {
    const mnodes = swarm.map(({ record }) => record);
    const body = JSON.stringify({ mnodes, ...stamp(now) });
    throw new Refusal(421, 'the id belongs to another swarm', body);
  }
}

function checkClock({ now }: Call, timestamp: number): void {
  if (Math.abs(now - timestamp) > MOST_CLOCK_DIFFERENCE) {
    throw new Refusal(406, `"timestamp" is ${timestamp - now} ms away from the node's clock`);
  }
}

function checkSignature(params: Params, id: string, text: string): void {
  const key = textIn(params, 'pubkey_ed25519');
  const signature = textIn(params, 'signature');
  // An ed25519 key is 32 bytes, so 64 hex digits in either case; a signature is 64 bytes, so 86
  // base64 characters and two of padding.
  if (!/^[0-9a-f]{64}$/i.test(key) || !/^[A-Za-z0-9+/]{86}==$/.test(signature)) {
    throw new Refusal(400, 'the key or the signature has the wrong form');
  }
  const ed25519Key = Buffer.from(key, 'hex');
  // Ties the key to the id. Without this, a valid signature by another account's key would pass.
  if (accountKeyOf(ed25519Key) !== id) {
    throw new Refusal(400, '"pubkey_ed25519" does not belong to the id');
  }
  if (!isSignedBy(ed25519Key, text, Buffer.from(signature, 'base64'))) {
    throw new Refusal(400, 'the signature is wrong');
  }
}

/** A number that travels as text. */
function digitsIn(params: Params, name: string): number {
  const value = textIn(params, name);
  // Fifteen digits stay below 2^53, so `Number` keeps them exact. Signs, fractions and empty text
  // are refused.
  if (!/^\d{1,15}$/.test(value)) {
    throw new Refusal(400, `"${name}" is not a number in decimal digits`);
  }
  return Number(value);
}

function namespaceIn(params: Params): number {
  return params.namespace === undefined ? 0 : numberIn(params, 'namespace');
}

/**
 * Methods spell the id `pubKey` or `pubkey`. Params may be unchecked here, so values of another
 * type are left out of the log.
 */
function subjectOf(params: Params): { id?: string; namespace?: number } {
  const id = params.pubKey ?? params.pubkey;
  return {
    ...(typeof id === 'string' && { id }),
    ...(typeof params.namespace === 'number' && { namespace: params.namespace }),
  };
}
