/**
 * A whole network on loopback: seed nodes, service nodes that peel onion layers, keep messages for
 * their swarms and check every signature, and the servers behind them. It shares no code with the program, so that a mistake
 * in one shows against the other.
 */
import { setMaxListeners } from 'node:events';
import http from 'node:http';
import https from 'node:https';
import sodium from 'libsodium-wrappers-sumo';
import { selfSignedCertificate } from './certificate';
import { openServers, type ServerControls } from './deployment';
import {
  type Identity,
  type Memory,
  openJournal,
  readIdentity,
  replaceFile,
  writeIdentity,
} from './journal';
import { keyPairFrom, newSecret, withoutPrefix } from './keys';
import { Listeners } from './listeners';
import { type LogEntry, RequestLog } from './log';
import { hashOfName, nameRecord, olderNameRecord } from './names';
import type { Network } from './network';
import { createNode, type Faults, type NodeRecord, type ServiceNode, Swarms } from './nodes';
import { handleNodeRequest } from './relay';
import { createReleaseServer } from './release-server';
import { handleSeedRequest } from './seed';
import type { ServerHost } from './servers';
import { startTurnServer, type TurnServer } from './turn-server';

export type { RoomRecord } from './deployment';
export type { Notification } from './push-server';
export type { RoomChanges, RoomMessage } from './rooms';
export type { ServerAnswer, ServerRequest } from './servers';
export type { Faults, LogEntry, NodeRecord, ServerHost };

export interface LocalNetworkOptions {
  /** How many service nodes; 30 unless given. Clients need more than 12, and 24 to refresh. */
  readonly nodes?: number;
  /** A folder that keeps nodes, messages, names, rooms and files across restarts. */
  readonly state?: string;
  /** Ports to prefer; free ones are taken otherwise. */
  readonly seedPorts?: { readonly mainnet: number; readonly testnet: number };
  /** Whether calls get a TURN server, where one is installed. */
  readonly turn?: boolean;
  /** Serves this folder to installed copies of the program. The key is that of the releases in it. */
  readonly releases?: {
    readonly folder: string;
    readonly publicKey: string;
    readonly port?: number;
  };
}

/** The whole deployment that a client is told of. */
export interface NetworkConfiguration {
  readonly seedNodes: { readonly mainnet: string[]; readonly testnet: string[] };
  readonly seedCertificates: Record<string, { ca: string; keyPin: string; certificatePin: string }>;
  readonly fileServer: ServerAddress;
  readonly roomServer: ServerAddress;
  readonly pushServer: ServerAddress;
  readonly releases?: { readonly feed: string; readonly publicKey: string };
  readonly iceServers: TurnServer['address'][];
  readonly explorer: { readonly mainnet: string; readonly testnet: string };
  readonly links: Record<'website' | 'privacy' | 'terms' | 'support' | 'releaseNotes', string>;
}

interface ServerAddress {
  readonly url: string;
  readonly publicKey: string;
}

export interface LocalNetwork extends ServerControls {
  readonly configuration: NetworkConfiguration;
  writeConfiguration(file: string): Promise<void>;
  readonly nodes: readonly NodeRecord[];
  swarmOf(id: string): readonly NodeRecord[];
  /** What seeds, nodes and servers were asked, oldest first. */
  readonly log: readonly LogEntry[];
  /**
   * Replaces the faults of the node with this Ed25519 key or the server with this host name; without
   * `faults` it has none.
   */
  setFaults(name: string, faults?: Faults): void;
  /** From now on no node has faults. */
  repairNodes(): void;
  /** Gives the id to another swarm. The nodes that served it answer 421 and name the new ones. */
  moveSwarm(id: string): void;
  /** While gone, no seed and no node accepts a connection, and the TURN server passes nothing on. */
  setGone(isGone: boolean): void;
  registerName(name: string, accountId: string, form?: 'current' | 'older'): void;
  secondsSinceLastRequest(): number;
  close(): Promise<void>;
}

const USUAL_NODE_COUNT = 30;

const NAME_RECORDS = { current: nameRecord, older: olderNameRecord };

/** Left to choose, both ends settle on a curve that costs four times as much as the first. */
const TLS_CURVES = 'X25519:P-256';

/** Each has a number of its own in 127.0.N.1. */
const MOST_NODES = 254;

export async function startLocalNetwork(options: LocalNetworkOptions = {}): Promise<LocalNetwork> {
  await sodium.ready;
  const listeners = new Listeners();
  try {
    return await start(options, listeners);
  } catch (error) {
    await listeners.close();
    throw error;
  }
}

async function start(options: LocalNetworkOptions, listeners: Listeners): Promise<LocalNetwork> {
  const { nodes: count = USUAL_NODE_COUNT, state, seedPorts, turn, releases } = options;
  const known = state === undefined ? undefined : await readIdentity(state);
  const identity = completeIdentity(known, count);
  const members = await openNodes(identity, listeners);
  const nodes = members.map(({ node }) => node);
  const memory = state === undefined ? undefined : await resume(state, known, identity, nodes);

  const deployment = await openServers(identity.servers, state);
  const turnServer = turn ? await startTurnServer() : undefined;
  const closing = new AbortController();
  // One for each request that waits: Node warns of more than ten.
  setMaxListeners(0, closing.signal);
  const network: Network = {
    nodes,
    swarms: new Swarms(nodes),
    names: new Map(memory?.names),
    servers: deployment.servers,
    log: new RequestLog(),
    journal: memory?.journal,
    closing: closing.signal,
  };
  memory?.messages.forEach(message => void network.swarms.keep(message));

  for (const { node, server } of members) {
    answerRequests(server, network, node.name, (request, response) =>
      handleNodeRequest(network, node, request, response),
    );
  }
  const seeds = {
    mainnet: [await openSeed(network, listeners, seedPorts?.mainnet)],
    testnet: [await openSeed(network, listeners, seedPorts?.testnet)],
  };
  const configuration = {
    ...configurationOf(identity, seeds, turnServer),
    ...(releases && { releases: await openReleases(listeners, releases) }),
  };
  listeners.setGone(false);

  return {
    ...controlsOf(network),
    ...deployment.controls,
    configuration,
    writeConfiguration: file => replaceFile(file, `${JSON.stringify(configuration, null, 2)}\n`),
    setGone: isGone => {
      listeners.setGone(isGone);
      turnServer?.setGone(isGone);
    },
    close: async () => {
      closing.abort();
      await listeners.close();
      network.journal?.close();
      deployment.close();
      turnServer?.close();
    },
  };
}

/** Goes on with what the folder holds, and writes down the ports of this run. */
async function resume(
  state: string,
  known: Identity | undefined,
  identity: Identity,
  nodes: readonly ServiceNode[],
): Promise<Memory> {
  const ports = nodes.map(({ record }) => record.port);
  if (known?.nodes.every(({ port }, index) => port !== ports[index])) {
    throw new Error(`All ports of the network in ${state} are taken: does it run already?`);
  }
  const memory = await openJournal(state);
  const withPorts = identity.nodes.map((keys, index) => ({ ...keys, port: ports[index] ?? 0 }));
  await writeIdentity(state, { ...identity, nodes: withPorts });
  return memory;
}

async function openSeed(network: Network, listeners: Listeners, port?: number): Promise<string> {
  const server = http.createServer();
  answerRequests(server, network, 'seed', (request, response) =>
    handleSeedRequest(network, request, response),
  );
  return `http://127.0.0.1:${await listeners.open(server, '127.0.0.1', port)}`;
}

async function openReleases(
  listeners: Listeners,
  { folder, publicKey, port }: NonNullable<LocalNetworkOptions['releases']>,
): Promise<NonNullable<NetworkConfiguration['releases']>> {
  const address = await listeners.open(createReleaseServer(folder), '127.0.0.1', port);
  return { feed: `http://127.0.0.1:${address}/`, publicKey };
}

/** What concerns the nodes alone, wherever they listen. */
function controlsOf(
  network: Network,
): Omit<
  LocalNetwork,
  keyof ServerControls | 'configuration' | 'writeConfiguration' | 'setGone' | 'close'
> {
  return {
    nodes: network.nodes.map(({ record }) => record),
    swarmOf: id => network.swarms.of(bareId(id)).map(({ record }) => record),
    log: network.log.entries,
    setFaults: (name, faults = {}) => {
      const peer = [...network.nodes, ...network.servers.values()].find(peer => peer.name === name);
      if (!peer) {
        throw new Error(`No node of this network has the key ${name}, and no server the name`);
      }
      peer.faults = faults;
    },
    repairNodes: () => {
      for (const node of network.nodes) {
        node.faults = {};
      }
    },
    moveSwarm: id => network.swarms.move(bareId(id)),
    registerName: (name, accountId, form = 'current') => {
      const record = NAME_RECORDS[form](name, `c7${bareId(accountId)}`);
      const nameHash = hashOfName(name);
      network.names.set(nameHash, record);
      network.journal?.write({ nameHash, record });
    },
    secondsSinceLastRequest: () => (performance.now() - network.log.lastRequestAt) / 1000,
  };
}

async function openNodes(
  identity: Identity,
  listeners: Listeners,
): Promise<{ node: ServiceNode; server: http.Server }[]> {
  const members: { node: ServiceNode; server: http.Server }[] = [];
  for (const [index, { ed25519, x25519, port }] of identity.nodes.entries()) {
    // Clients draw their relays one per /24 network.
    const ip = `127.0.${index + 1}.1`;
    const server = https.createServer({ ...selfSignedCertificate(ip), ecdhCurve: TLS_CURVES });
    const node = createNode(ip, await listeners.open(server, ip, port), {
      ed25519: keyPairFrom('ed25519', Buffer.from(ed25519, 'hex')),
      x25519: keyPairFrom('x25519', Buffer.from(x25519, 'hex')),
    });
    members.push({ node, server });
  }
  return members;
}

function answerRequests(
  server: http.Server,
  network: Network,
  node: string,
  handle: (request: http.IncomingMessage, response: http.ServerResponse) => Promise<void>,
): void {
  server.on('request', (request, response) => {
    handle(request, response).catch((error: unknown) => {
      // As a rule, the client has broken off.
      network.log.add({ node, method: 'unread', status: 0, reason: `${error}` });
      response.destroy();
    });
  });
}

/** As many nodes as wanted, with the keys that are known already. */
function completeIdentity(known: Identity | undefined, count: number): Identity {
  if (!Number.isInteger(count) || count < 1 || count > MOST_NODES) {
    throw new Error(`A local network has 1 to ${MOST_NODES} nodes, not ${count}`);
  }
  const secret = (): string => newSecret().toString('hex');
  return {
    nodes: Array.from(
      { length: count },
      (_, index) => known?.nodes[index] ?? { ed25519: secret(), x25519: secret(), port: 0 },
    ),
    servers: {
      'files.test': secret(),
      'rooms.test': secret(),
      'rooms2.test': secret(),
      'push.test': secret(),
      ...known?.servers,
    },
  };
}

function configurationOf(
  { servers }: Identity,
  seedNodes: NetworkConfiguration['seedNodes'],
  turnServer: TurnServer | undefined,
): NetworkConfiguration {
  const address = (host: ServerHost): ServerAddress => {
    const { publicKey } = keyPairFrom('x25519', Buffer.from(servers[host], 'hex'));
    return { url: `http://${host}`, publicKey: publicKey.toString('hex') };
  };
  return {
    seedNodes,
    seedCertificates: {},
    fileServer: address('files.test'),
    roomServer: address('rooms.test'),
    pushServer: address('push.test'),
    iceServers: turnServer ? [turnServer.address] : [],
    explorer: { mainnet: '', testnet: '' },
    links: { website: '', privacy: '', terms: '', support: '', releaseNotes: '' },
  };
}

function bareId(id: string): string {
  const bare = withoutPrefix(id);
  if (!bare) {
    throw new Error(`"${id}" is not the id of an account or a group`);
  }
  return bare;
}
