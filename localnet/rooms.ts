/**
 * The rooms of one room server. Every change is a plain record, so that a network that keeps its
 * state can write it down and repeat it at the next start.
 */
import { createHash } from 'node:crypto';
import { accountId, Refusal } from './params';

/** An entry as clients get it. A forged one can hold anything. */
export interface RoomMessage {
  readonly server_id: number;
  readonly public_key?: string;
  readonly timestamp?: number;
  readonly data?: string;
  readonly signature?: string;
}

export interface Deletion {
  readonly id: number;
  readonly deleted_message_id: number;
}

export interface Room {
  readonly id: string;
  name: string;
  /** Base64. */
  picture?: string;
  /** Account ids, with their prefix, as everywhere here. */
  readonly moderators: Set<string>;
  readonly banned: Set<string>;
  /** Whose a token is. */
  readonly tokens: Map<string, string>;
  /** The same of those that nobody has claimed yet. */
  readonly offers: Map<string, string>;
  readonly messages: Map<number, RoomMessage>;
  readonly deletions: Deletion[];
  lastServerId: number;
}

export interface RoomChanges {
  readonly name: string;
  readonly picture: string;
  readonly claim: { readonly token: string; readonly account: string };
  /** Gets the next server id, unless it brings one. */
  readonly message: Partial<RoomMessage>;
  readonly deletion: readonly number[];
  readonly appointment: string;
  readonly dismissal: string;
  readonly ban: string;
  readonly unban: string;
}

const CHANGES: {
  readonly [Kind in keyof RoomChanges]: (room: Room, value: RoomChanges[Kind]) => void;
} = {
  name: (room, name) => {
    room.name = name;
  },
  picture: (room, picture) => {
    room.picture = picture;
  },
  claim: (room, { token, account }) => void room.tokens.set(token, account),
  message: (room, entry) => {
    const message = { server_id: room.lastServerId + 1, ...entry };
    room.messages.set(message.server_id, message);
    room.lastServerId = Math.max(room.lastServerId, message.server_id);
  },
  deletion: (room, serverIds) => {
    for (const deleted_message_id of serverIds) {
      if (room.messages.delete(deleted_message_id)) {
        room.deletions.push({ id: room.deletions.length + 1, deleted_message_id });
      }
    }
  },
  appointment: (room, account) => void room.moderators.add(accountId(account)),
  dismissal: (room, account) => void room.moderators.delete(accountId(account)),
  ban: (room, account) => void room.banned.add(accountId(account)),
  unban: (room, account) => void room.banned.delete(accountId(account)),
};

export type RoomChange = {
  readonly [Kind in keyof RoomChanges]: {
    readonly room: string;
    readonly kind: Kind;
    readonly value: RoomChanges[Kind];
  };
}[keyof RoomChanges];

export class Rooms {
  readonly #rooms = new Map<string, Room>();
  /** Is told of each change after it was made. */
  onChange: (change: RoomChange) => void = () => {};

  get all(): readonly Room[] {
    return [...this.#rooms.values()];
  }

  has(id: string): boolean {
    return this.#rooms.has(id);
  }

  find(id: string): Room {
    const room = this.#rooms.get(id);
    if (!room) {
      throw new Refusal(404, `there is no room "${id}"`);
    }
    return room;
  }

  /** A name for a room that is not there yet makes one. */
  change<Kind extends keyof RoomChanges>(id: string, kind: Kind, value: RoomChanges[Kind]): void {
    if (!Object.hasOwn(CHANGES, kind)) {
      throw new Error(`A room changes by ${Object.keys(CHANGES).join(', ')}, not by "${kind}"`);
    }
    if (kind === 'name' && !this.has(id)) {
      this.#rooms.set(id, emptyRoom(id));
    }
    CHANGES[kind](this.find(id), value);
    this.onChange({ room: id, kind, value } as RoomChange);
  }
}

function emptyRoom(id: string): Room {
  return {
    id,
    name: id,
    moderators: new Set(),
    banned: new Set(),
    tokens: new Map(),
    offers: new Map(),
    messages: new Map(),
    deletions: [],
    lastServerId: 0,
  };
}

/** Another picture has another id. */
export function pictureIdOf({ picture }: Room): string | undefined {
  return picture && createHash('sha256').update(picture).digest('hex').slice(0, 16);
}

/** Whoever holds a token and is not banned. */
export function membersOf({ tokens, banned }: Room): string[] {
  return [...new Set(tokens.values())].filter(account => !banned.has(account));
}
