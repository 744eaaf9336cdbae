/**
 * A network whose nodes live in memory. They restart, leave and are replaced as honest ones do, and those of an enemy may do
 * with a request whatever a real one could.
 */
import { setMaxListeners } from 'node:events';
import { vi } from 'vitest';
import { identitySources } from '../../src/core/own-identity';
import { pageGlobals } from '../../src/core/page-globals';
import type { OnionLayer } from '../../src/core/worker/onion-layers';
import type { Snode } from '../../src/network/snode';
import { networkSurroundings } from '../../src/network/surroundings';
import { type HttpRequest, type HttpResponse, httpClient } from '../../src/shell/http';
import { fillPart } from './fill-part';
import {
  connectionError,
  createMemoryNetworkStore,
  httpReply,
  makeSnodes,
  nodeListEntries,
} from './network';
import type { SimulatedClock } from './simulated-clock';

/** The user's. */
export const SIMULATED_ID = `c7${'1'.repeat(64)}`;

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const NODES = 140;
const SWARMS = 20;
/** An error of its own for each request would take much of the time. */
const ABORTED = new Error('aborted');

/** A mean of so much passes before a node restarts, before it is back, and before it leaves for good. */
const RESTART_AFTER = 10 * DAY;
const RESTART_TAKES = 20 * MINUTE;
const LIFE = 600 * DAY;

export interface SimulatedNode {
  readonly snode: Snode;
  readonly swarm: number;
  readonly isEnemy: boolean;
  /** Whoever controls our line may let nothing through to the node. */
  state: 'up' | 'down' | 'carries nothing' | 'blocked';
}

export interface Call {
  readonly method: string;
  readonly params: { readonly pubKey?: string };
}

export type Answer =
  | 'silence'
  /** Each node on the way may have written it. */
  | { readonly status: number; readonly text: string }
  /** Only the one that was asked can have written it. */
  | { readonly sealed: { readonly status: number; readonly body: string } };

/** What the enemy's node knows of a request. As the enemy's nodes talk to each other, that is a lot. */
export interface Situation {
  readonly network: SimulatedNetwork;
  /** The guard, two relays, and the node or server that is asked. */
  readonly way: readonly SimulatedNode[];
  /** Whether the node is the one that is asked. */
  readonly isAsked: boolean;
  /** Absent on the way to a server. */
  readonly call: Call | undefined;
  behave(): Answer;
}

export type Enemy = (situation: Situation) => Answer;

/** What stands in for the onion layers: encryption would take nearly all of the time. */
interface UnsealedRequest {
  readonly content: unknown;
  /** From the innermost to the outermost. */
  readonly layers: readonly OnionLayer[];
}

/**
 * Of an unplugged one the system itself says that there is no network. A flaky one drops every second connection. A portal
 * answers in everybody's place, until the user has logged in there.
 */
export type Line = 'up' | 'unplugged' | 'silent' | 'flaky' | 'web only' | 'portal';

export class SimulatedNetwork {
  nodes: SimulatedNode[] = [];
  /** The nodes that have ever heard from us directly. */
  readonly seenBy = new Set<SimulatedNode>();
  line: Line = 'up';
  areSeedsReachable = true;
  onRetrieve: (id: string) => void = () => {};
  private readonly unusedSnodes = makeSnodes(1000);
  private readonly server: SimulatedNode;
  private readonly requests = new WeakMap<Uint8Array, UnsealedRequest>();
  private readonly replies = new WeakMap<Uint8Array, string>();

  constructor(
    private readonly clock: SimulatedClock,
    private readonly random: () => number,
    private readonly enemy: Enemy,
    { enemies = 0, isServerEnemy = false },
  ) {
    for (let index = 0; index < NODES; index += 1) {
      this.addNode(index % SWARMS, index < enemies);
    }
    const [snode] = makeSnodes(1) as [Snode];
    this.server = { snode, swarm: -1, isEnemy: isServerEnemy, state: 'up' };
  }

  swarmOf(id: string): SimulatedNode[] {
    const swarm = Number.parseInt(id.slice(-6), 16) % SWARMS;
    return this.nodes.filter(node => node.swarm === swarm);
  }

  find(key: string): SimulatedNode | undefined {
    return this.nodes.find(({ snode }) => snode.pubkey_ed25519 === key);
  }

  chance(probability: number): boolean {
    return this.random() < probability;
  }

  /** A time around the mean, as between things that happen at random. */
  around(mean: number): number {
    return -Math.log(1 - this.random()) * mean;
  }

  /** Stands for the utility worker. */
  async work(job: string, ...args: readonly unknown[]): Promise<unknown> {
    if (job === 'encryptOnionLayers') {
      const [content, layers] = args as [unknown, readonly OnionLayer[]];
      const payload = new Uint8Array(1);
      this.requests.set(payload, { content, layers });
      return { payload, replyKey: payload };
    }
    const plaintext = this.replies.get(args[1] as Uint8Array);
    if (plaintext === undefined) {
      throw new Error('Nobody has sealed this for us');
    }
    return plaintext;
  }

  /** Stands for the HTTP client. */
  readonly request = async ({ url, body, timeoutMs = MINUTE, signal }: HttpRequest) => {
    if (this.line === 'unplugged') {
      throw connectionError('ENETUNREACH');
    }
    if (this.line === 'portal') {
      await this.wait(300, signal);
      return httpReply('<html>Log in</html>', { headers: { 'content-type': 'text/html' } });
    }
    if (this.line === 'flaky' && this.chance(0.5)) {
      await this.wait(300, signal);
      throw connectionError('ECONNRESET');
    }
    const { hostname, pathname } = new URL(url);
    const isSeed = pathname === '/json_rpc';
    const node = this.nodes.find(({ snode }) => snode.ip === hostname);
    const isHeard = isSeed
      ? this.areSeedsReachable && this.line !== 'silent'
      : ['up', 'flaky'].includes(this.line) &&
        node &&
        node.state !== 'down' &&
        node.state !== 'blocked';
    let answer: Answer = 'silence';
    if (isSeed && isHeard) {
      answer = { status: 200, text: this.listNodes() };
    } else if (isHeard && node) {
      this.seenBy.add(node);
      const request = this.requests.get(body as Uint8Array);
      answer = request ? this.passOn(node, request) : { status: 200, text: '{}' };
    }
    await this.wait(answer === 'silence' ? timeoutMs : 300, signal);
    if (answer === 'silence' || this.line === 'silent') {
      throw connectionError('ETIMEDOUT');
    }
    return this.toResponse(answer);
  };

  listNodes(nodes: readonly SimulatedNode[] = this.nodes): string {
    const states = nodeListEntries(nodes.map(({ snode }) => snode));
    return JSON.stringify({ result: { master_node_states: states }, t: this.clock.now });
  }

  /** Others take the place of this share of the nodes. */
  replaceNodes(share: number): void {
    for (const node of this.nodes.filter(() => this.chance(share))) {
      this.nodes = this.nodes.filter(other => other !== node);
      this.addNode(node.swarm, node.isEnemy);
    }
  }

  private async addNode(swarm: number, isEnemy: boolean): Promise<void> {
    const snode = this.unusedSnodes.shift() as Snode;
    const node: SimulatedNode = { snode, swarm, isEnemy, state: 'up' };
    this.nodes.push(node);
    const end = this.clock.now + this.around(LIFE);
    while (this.clock.now < end) {
      await this.clock.wait(this.around(RESTART_AFTER));
      node.state = 'down';
      await this.clock.wait(this.around(RESTART_TAKES));
      node.state = 'up';
    }
    this.nodes = this.nodes.filter(other => other !== node);
    this.addNode(swarm, isEnemy);
  }

  private passOn(guard: SimulatedNode, { content, layers }: UnsealedRequest): Answer {
    const way = [guard];
    for (const { route } of layers.slice(0, 3).toReversed()) {
      const { destination } = route as { destination?: string };
      const next = destination ? this.find(destination) : this.server;
      if (!next) {
        return { status: 502, text: `Next node not found: ${destination}` };
      }
      way.push(next);
    }
    const call = way.includes(this.server) ? undefined : readCall(content as Uint8Array);
    return this.answerAt(way, 0, call);
  }

  private answerAt(way: readonly SimulatedNode[], index: number, call: Call | undefined): Answer {
    const node = way[index] as SimulatedNode;
    const next = way[index + 1];
    const behave = (): Answer => {
      if (!next) {
        return { sealed: call ? this.answerCall(node, call) : { status: 200, body: '{}' } };
      }
      return next.state === 'down' || node.state === 'carries nothing'
        ? { status: 502, text: `Next node not found: ${next.snode.pubkey_ed25519}` }
        : this.answerAt(way, index + 1, call);
    };
    return node.isEnemy
      ? this.enemy({ network: this, way, isAsked: !next, call, behave })
      : behave();
  }

  private answerCall(node: SimulatedNode, { method, params: { pubKey = '' } }: Call) {
    const t = this.clock.now;
    const swarm = this.swarmOf(pubKey);
    const mnodes = swarm.map(({ snode }) => snode);
    switch (method) {
      case 'info':
        return { status: 200, body: JSON.stringify({ timestamp: t }) };
      case 'torviad_request':
        return { status: 200, body: this.listNodes() };
      case 'get_mnodes_for_pubkey':
        return { status: 200, body: JSON.stringify({ mnodes, t }) };
    }
    if (!swarm.includes(node)) {
      return { status: 421, body: JSON.stringify({ mnodes }) };
    }
    if (method === 'retrieve') {
      this.onRetrieve(pubKey);
    }
    return { status: 200, body: JSON.stringify({ messages: [], t, hf: [18, 1] }) };
  }

  private toResponse(answer: Exclude<Answer, 'silence'>): HttpResponse {
    if ('text' in answer) {
      return httpReply(answer.text, { status: answer.status });
    }
    const response = httpReply('sealed');
    this.replies.set(response.body, JSON.stringify(answer.sealed));
    return response;
  }

  private wait(ms: number, signal: AbortSignal | undefined): Promise<void> {
    if (signal) {
      // One poll may ask a dozen silent nodes.
      setMaxListeners(0, signal);
    }
    return new Promise((resolve, reject) => {
      const abort = () => reject(ABORTED);
      signal?.addEventListener('abort', abort);
      const end = () => {
        signal?.removeEventListener('abort', abort);
        resolve();
      };
      this.clock.set(end, ms);
    });
  }
}

/** Starts as a new installation does. What the program draws at random follows from the seed. */
export function joinSimulatedNetwork(network: SimulatedNetwork, random: () => number): void {
  vi.stubGlobal('crypto', {
    getRandomValues: (array: Uint32Array) => {
      array.forEach((_, index) => {
        array[index] = random() * 2 ** 32;
      });
      return array;
    },
  });
  pageGlobals.getSeedNodeList = () => ['http://seed.test:1'];
  identitySources.fill({
    getItemById: async () => undefined,
    getNumber: () => SIMULATED_ID,
    getSetting: () => undefined,
    getConversation: () => undefined,
    getLatestClosedGroupEncryptionKeyPair: async () => undefined,
  });
  fillPart(networkSurroundings, {
    store: createMemoryNetworkStore(),
    conversations: { get: () => undefined, getAll: () => [] },
  });
  httpClient.fill(network.request);
}

/** Of the frame that holds it: its length comes first. */
function readCall(frame: Uint8Array): Call {
  const length = new DataView(frame.buffer, frame.byteOffset).getUint32(0, true);
  return JSON.parse(new TextDecoder().decode(frame.subarray(4, 4 + length)));
}
