/** What a service node does with an HTTP request: answer it, or remove a layer and pass it on. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Answer, post, readBody, send } from './http';
import { type Frame, type PeeledLayer, peel, readFrame, seal, writeFrame } from './layers';
import type { Network } from './network';
import type { Peer, ServiceNode } from './nodes';
import { answerServerRequest } from './servers';
import { answerStorageCall } from './storage';

/** The only paths that a last relay asks of a server, so that it is no proxy for everything. */
const SERVER_TARGET = /^\/torvia\/v[23]\/zfrpc$/;

export async function handleNodeRequest(
  network: Network,
  node: ServiceNode,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const body = await readBody(request);
  // As any node, it does what it has read, whether the client still waits for it or not.
  const answer = await ask(network, node, () =>
    answerClient(network, node, `${request.method} ${request.url}`, body),
  );
  if (answer) {
    send(response, answer);
  } else {
    request.socket.destroy();
  }
}

/**
 * Clients come here by HTTPS. Nodes come at once, to each other and to the servers, since connections
 * between all of them would double the memory and the time that a network takes; a client cannot tell.
 * Nothing comes back when the peer drops them.
 */
async function ask(
  network: Network,
  peer: Peer,
  answerRequest: () => Answer | Promise<Answer>,
): Promise<Answer | undefined> {
  const { drop, delay, answer } = peer.faults;
  if (delay) {
    await sleep(delay, undefined, { ref: false, signal: network.closing });
  }
  if (drop) {
    refuse(network, peer, 0, 'a fault on demand');
    return undefined;
  }
  if (answer) {
    return refuse(network, peer, answer.status, 'a fault on demand', answer.text ?? '');
  }
  const reply = await answerRequest();
  return peer.faults.loseAnswers ? undefined : reply;
}

function answerClient(
  network: Network,
  node: ServiceNode,
  route: string,
  body: Buffer,
): Answer | Promise<Answer> {
  switch (route) {
    case 'POST /onion_req/v2':
      return answerOnionRequest(network, node, () => readFrame(body));
    case 'POST /storage_rpc/v1':
      return answerStorageCall(network, node, body.toString(), true);
    default:
      return refuse(network, node, 404, `nothing at ${route}`);
  }
}

async function answerOnionRequest(
  network: Network,
  node: ServiceNode,
  read: () => Frame,
): Promise<Answer> {
  let layer: PeeledLayer;
  let frame: Frame;
  try {
    layer = peel(read(), node.x25519);
    frame = readFrame(layer.plaintext);
  } catch (error) {
    return refuse(network, node, 400, `a layer that cannot be removed: ${error}`);
  }
  const { ciphertext, record } = frame;
  if ('host' in record) {
    return askServer(network, node, frame);
  }
  if ('destination' in record) {
    return passOn(network, node, frame);
  }
  const reply = answerStorageCall(network, node, ciphertext.toString(), false);
  return {
    status: 200,
    body: seal(layer.key, Buffer.from(JSON.stringify(reply))).toString('base64'),
  };
}

async function passOn(
  network: Network,
  node: ServiceNode,
  { ciphertext, record }: Frame,
): Promise<Answer> {
  const { destination, ephemeral_key } = record;
  const next = network.nodes.find(
    ({ record: { pubkey_ed25519 } }) => pubkey_ed25519 === destination,
  );
  const missing: Answer = {
    status: 502,
    // Not the usual phrase, by which clients know that a server cannot be reached.
    reason: 'Next node not found',
    body: `Next node not found: ${destination}`,
  };
  if (!next || node.faults.nextNodeMissing) {
    return relayed(network, node, `${destination}`, missing, 'the next node is not known');
  }
  const answer = await ask(network, next, () =>
    answerOnionRequest(network, next, () => ({ ciphertext, record: { ephemeral_key } })),
  );
  return answer
    ? relayed(network, node, `${destination}`, answer)
    : relayed(network, node, `${destination}`, missing, 'the next node does not answer');
}

async function askServer(
  network: Network,
  node: ServiceNode,
  { ciphertext, record }: Frame,
): Promise<Answer> {
  const { host, target, method, protocol, port, ephemeral_key } = record;
  if (method !== 'POST' || typeof target !== 'string' || !SERVER_TARGET.test(target)) {
    return refuse(network, node, 400, `a server is not asked with ${method} ${target}`);
  }
  const own = network.servers.get(`${host}`);
  const frame = { ciphertext, record: { ephemeral_key } };
  try {
    const answer = own
      ? await ask(network, own, () => answerServerRequest(network.log, own, target, frame))
      : await askLoopback(network, { host, protocol, port }, target, frame);
    if (!answer) {
      throw new Error('the server does not answer');
    }
    return relayed(network, node, `${host}`, answer);
  } catch (error) {
    const unreachable = { status: 502, body: `The server ${host} cannot be reached` };
    return relayed(network, node, `${host}`, unreachable, `${error}`);
  }
}

/** A server that is none of the network's own. */
function askLoopback(
  network: Network,
  { host, protocol, port }: Record<'host' | 'protocol' | 'port', unknown>,
  target: string,
  { ciphertext, record }: Frame,
): Promise<Answer> {
  if (!/^(localhost|127(\.\d{1,3}){3})$/.test(`${host}`)) {
    throw new Error('the local network does not reach beyond this machine');
  }
  const origin = protocol === 'http' ? `http://${host}:${port ?? 80}` : `https://${host}`;
  const options = { headers: { Host: `${host}` }, signal: network.closing };
  return post(new URL(target, origin), writeFrame(ciphertext, record), options);
}

function relayed(
  network: Network,
  node: ServiceNode,
  next: string,
  answer: Answer,
  reason?: string,
): Answer {
  network.log.add({
    node: node.name,
    method: 'relay',
    status: answer.status,
    next,
    ...(reason !== undefined && { reason }),
  });
  return answer;
}

function refuse(
  network: Network,
  { name }: Peer,
  status: number,
  reason: string,
  body = reason,
): Answer {
  network.log.add({ node: name, method: 'unread', status, reason });
  return { status, body };
}
