/** A tiny client, with which the tests ask the local network as the program would. */
import { generateKeyPairSync, sign } from 'node:crypto';
import https from 'node:https';
import type { LocalNetwork, NodeRecord } from './index';
import { accountKeyOf, isSignedBy, rawPublicKey } from './keys';
import { agreeOnKey, open, seal, writeFrame } from './layers';

const agent = new https.Agent({ rejectUnauthorized: false });

export interface HttpReply {
  readonly status: number;
  readonly reason: string;
  readonly text: string;
}

/**
 * Resolves for every HTTP status and rejects only when the exchange fails. An undefined node is
 * accepted for callers that destructure a swarm; its URL is invalid, so the promise rejects.
 */
export function postTo(
  node: NodeRecord | undefined,
  path: string,
  body: Buffer | string,
): Promise<HttpReply> {
  return new Promise((resolve, reject) => {
    const url = `https://${node?.ip}:${node?.port}${path}`;
    const request = https.request(url, { method: 'POST', agent }, response => {
      const chunks: Buffer[] = [];
      response.on('data', chunk => chunks.push(chunk));
      response.on('error', reject);
      response.on('end', () => {
        // Decoding after joining keeps characters whole that were split between two chunks.
        const text = Buffer.concat(chunks).toString();
        resolve({ status: response.statusCode ?? 0, reason: response.statusMessage ?? '', text });
      });
    });
    request.on('error', reject);
    request.end(body);
  });
}

export function rpc(method: string, params: object): string {
  return JSON.stringify({ jsonrpc: '2.0', id: '0', method, params });
}

interface Layer {
  readonly ciphertext: Buffer;
  readonly key: Buffer;
  readonly ephemeralKey: string;
}

/**
 * Makes a new key pair for each layer. The recipient needs `ephemeralKey` to derive the same key,
 * so it must travel beside the ciphertext; `key` stays here to open the answer.
 */
function encryptFor(recipient: string, plaintext: Buffer): Layer {
  const { privateKey, publicKey } = generateKeyPairSync('x25519');
  const ephemeralKey = rawPublicKey(publicKey);
  const theirs = Buffer.from(recipient, 'hex');
  const key = agreeOnKey(privateKey, theirs, ephemeralKey, theirs);
  return { ciphertext: seal(key, plaintext), key, ephemeralKey: ephemeralKey.toString('hex') };
}

/** Wraps a destination's layer for each node of the path and posts it to the first. */
async function sendThrough(
  path: readonly NodeRecord[],
  destination: Layer,
  lastHop: object,
): Promise<{ http: HttpReply; reply?: Record<string, unknown> }> {
  let layer = destination;
  let hop = lastHop;
  // Wraps from the inside out. For the path A, B, C, the layer of C holds `lastHop`, that of B
  // names C and that of A names B. Each record also carries the ephemeral key of the layer inside
  // it.
  for (const node of path.toReversed()) {
    const record = { ...hop, ephemeral_key: layer.ephemeralKey };
    layer = encryptFor(node.pubkey_x25519, writeFrame(layer.ciphertext, record));
    hop = { destination: node.pubkey_ed25519 };
  }
  const [guard] = path;
  if (!guard) {
    throw new Error('A path needs a node');
  }
  const body = writeFrame(layer.ciphertext, { ephemeral_key: layer.ephemeralKey });
  const http = await postTo(guard, '/onion_req/v2', body);
  // Without a 200 there is no sealed answer to open, so `reply` stays undefined and the caller
  // looks at `http`.
  if (http.status !== 200) {
    return { http };
  }
  // The answer is either JSON with a `result` or bare base64, which cannot contain a brace.
  const text = http.text.startsWith('{') ? JSON.parse(http.text).result : http.text;
  // Only the destination's key opens the answer, not the key of a node on the path.
  return { http, reply: JSON.parse(open(destination.key, Buffer.from(text, 'base64')).toString()) };
}

export function askNode(
  path: readonly NodeRecord[],
  target: NodeRecord,
  request: string,
): ReturnType<typeof sendThrough> {
  // A node expects its request in a frame with a record, whereas `askServer` seals plain JSON.
  const plaintext = writeFrame(Buffer.from(request), { headers: {} });
  return sendThrough(path, encryptFor(target.pubkey_x25519, plaintext), {
    destination: target.pubkey_ed25519,
  });
}

export function askServer(
  path: readonly NodeRecord[],
  publicKey: string,
  hop: object,
  request: object,
): ReturnType<typeof sendThrough> {
  return sendThrough(path, encryptFor(publicKey, Buffer.from(JSON.stringify(request))), hop);
}

/** Three random nodes, none of them the excluded one. */
export function randomPath(network: LocalNetwork, exclude?: NodeRecord): NodeRecord[] {
  // The filter makes a new array, so `splice` can take nodes out, and thereby prevent repeats,
  // without changing the network. Nodes are compared by identity, so a copy of the excluded record
  // would not be left out.
  const nodes = network.nodes.filter(node => node !== exclude);
  return Array.from({ length: 3 }, () => {
    const [node] = nodes.splice(Math.floor(Math.random() * nodes.length), 1);
    if (!node) {
      throw new Error('The network is too small for a path');
    }
    return node;
  });
}

export interface Account {
  readonly id: string;
  readonly ed25519Key: string;
  sign(text: string): string;
}

/**
 * The id is derived from the signing key, which lets a node check that a key belongs to an id.
 */
export function newAccount(): Account {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519');
  const raw = rawPublicKey(publicKey);
  return {
    id: `c7${accountKeyOf(raw)}`,
    ed25519Key: raw.toString('hex'),
    // Ed25519 takes no separate digest, hence the null. `sign` is the imported function here, not
    // this property.
    sign: text => sign(null, Buffer.from(text), privateKey).toString('base64'),
  };
}

interface MemberAnswer {
  readonly failed?: boolean;
  readonly deleted?: readonly string[];
  readonly signature?: string;
}

/** The swarm members that did not delete, or did not prove it with their signature. */
export function failedMembers(swarm: object, subject: string): string[] {
  return Object.entries<MemberAnswer>({ ...swarm })
    .filter(([key, { failed, deleted = [], signature = '' }]) => {
      const text = `${subject}${deleted.join('')}`;
      // The member's name is its ed25519 key in hex, so each entry is checked against the key that
      // it is filed under.
      return failed || !isSignedBy(Buffer.from(key, 'hex'), text, Buffer.from(signature, 'base64'));
    })
    .map(([key]) => key);
}
