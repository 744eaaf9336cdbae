/** The service nodes of a network, the swarms they form, and the faults they are told to have. */
import type { KeyPair } from './keys';
import { type Message, MessageStore } from './messages';

/** Each fault lasts until it is taken back. */
export interface Faults {
  /** Every request, of clients and of other nodes, gets this answer, unread. */
  readonly answer?: { readonly status: number; readonly text?: string };
  /** Every storage call gets this answer, within the encrypted reply. */
  readonly storageAnswer?: { readonly status: number; readonly body?: string };
  /** Milliseconds before anything is done about a request. */
  readonly delay?: number;
  /** Every connection ends without an answer. */
  readonly drop?: boolean;
  /** Everything is done as asked, but no answer comes. */
  readonly loseAnswers?: boolean;
  /** As a relay, it tells of a next node that cannot be found. */
  readonly nextNodeMissing?: boolean;
  /** Milliseconds that its clock runs ahead. */
  readonly clockOffset?: number;
  /** Of a server: every request gets this reply, sealed as usual. Anything that JSON can say. */
  readonly serverReply?: unknown;
  /** Of a room server: every token is refused with 401. */
  readonly refuseTokens?: boolean;
}

/** Whoever answers requests: a service node or a server. */
export interface Peer {
  /** The Ed25519 key of a node, the host name of a server. */
  readonly name: string;
  faults: Faults;
}

/** A node as clients know it. */
export interface NodeRecord {
  readonly ip: string;
  readonly port: number;
  readonly pubkey_x25519: string;
  readonly pubkey_ed25519: string;
}

export interface ServiceNode extends Peer {
  readonly record: NodeRecord;
  readonly ed25519: KeyPair;
  readonly x25519: KeyPair;
  readonly messages: MessageStore;
}

export function createNode(
  ip: string,
  port: number,
  keys: { ed25519: KeyPair; x25519: KeyPair },
): ServiceNode {
  const record = {
    ip,
    port,
    pubkey_x25519: keys.x25519.publicKey.toString('hex'),
    pubkey_ed25519: keys.ed25519.publicKey.toString('hex'),
  };
  return {
    name: record.pubkey_ed25519,
    record,
    ...keys,
    messages: new MessageStore(),
    faults: {},
  };
}

/** The entries of a node list, with the fields that the request asks for. */
export function nodeStates(nodes: readonly ServiceNode[], fields: unknown): object[] {
  const wanted = Object.entries(fields ?? {}).filter(([, isWanted]) => isWanted === true);
  return nodes.map(({ record }) => {
    const state: Record<string, unknown> = {
      public_ip: record.ip,
      storage_port: record.port,
      pubkey_x25519: record.pubkey_x25519,
      pubkey_ed25519: record.pubkey_ed25519,
    };
    return Object.fromEntries(wanted.map(([field]) => [field, state[field]]));
  });
}

/** Swarms have five to seven nodes, as far as the number of nodes allows. */
const USUAL_SWARM_SIZE = 6;

export class Swarms {
  readonly #swarms: readonly (readonly ServiceNode[])[];
  /** Ids that have moved away from the swarm that their digits name. */
  readonly #moved = new Map<string, number>();

  constructor(nodes: readonly ServiceNode[]) {
    const count = Math.max(1, Math.round(nodes.length / USUAL_SWARM_SIZE));
    this.#swarms = Array.from({ length: count }, (_, index) =>
      nodes.filter((_, position) => position % count === index),
    );
  }

  of(id: string): readonly ServiceNode[] {
    return this.#swarms[this.#indexOf(id)] ?? [];
  }

  keep(message: Message): void {
    for (const node of this.of(message.id)) {
      node.messages.add(message);
    }
  }

  /** Gives an id to the next swarm, messages and all: the nodes it leaves answer 421 from now on. */
  move(id: string): void {
    if (this.#swarms.length < 2) {
      throw new Error('There is only one swarm, so an id cannot move to another');
    }
    const messages = new Set(this.of(id).flatMap(node => node.messages.allOf(id)));
    for (const node of this.of(id)) {
      node.messages.delete(
        id,
        [...messages].map(({ hash }) => hash),
      );
    }
    this.#moved.set(id, (this.#indexOf(id) + 1) % this.#swarms.length);
    for (const message of messages) {
      this.keep(message);
    }
  }

  #indexOf(id: string): number {
    return this.#moved.get(id) ?? Number.parseInt(id.slice(0, 8), 16) % this.#swarms.length;
  }
}
