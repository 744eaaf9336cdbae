/** The network's own servers, with what they keep. */
import path from 'node:path';
import { version } from '../package.json';
import defaultRooms from './default-rooms.json';
import { createFileServer } from './file-server';
import { FileStore } from './files';
import { type Journal, reopen } from './journal';
import { keyPairFrom } from './keys';
import { createPushServer, type Notification } from './push-server';
import { createRoomServer } from './room-server';
import {
  membersOf,
  type Room,
  type RoomChange,
  type RoomChanges,
  type RoomMessage,
  Rooms,
} from './rooms';
import type { Server, ServerAnswer, ServerHost } from './servers';

const ROOM_HOSTS = ['rooms.test', 'rooms2.test'] as const;

type RoomHost = (typeof ROOM_HOSTS)[number];
type RoomsByHost = Readonly<Record<RoomHost, Rooms>>;
type RoomJournalEntry = RoomChange & { readonly host: RoomHost };

/** A room as its server knows it. */
export interface RoomRecord {
  /** The complete address, as people share it. */
  readonly address: string;
  readonly id: string;
  readonly name: string;
  readonly moderators: readonly string[];
  readonly banned: readonly string[];
  readonly members: readonly string[];
  readonly messages: readonly RoomMessage[];
}

export interface ServerControls {
  /** Lets a server of a test's own answer in place of ours, with the same key. */
  serve(host: ServerHost, answer: ServerAnswer): void;
  /** Whom the push server was asked to notify, oldest first. */
  readonly notifications: readonly Notification[];
  /** The rooms of both room servers as they are now. */
  rooms(): readonly RoomRecord[];
  /** Changes a room without asking for a right or a signature. A "name" makes a room that is new. */
  changeRoom<Kind extends keyof RoomChanges>(
    id: string,
    kind: Kind,
    value: RoomChanges[Kind],
  ): void;
  /** The version that the file server tells of, as "v1.2.3". */
  announceRelease(version: string): void;
}

export interface Deployment {
  /** By host name. */
  readonly servers: ReadonlyMap<string, Server>;
  readonly controls: ServerControls;
  close(): void;
}

/** `secrets` are X25519 keys in hex. */
export async function openServers(
  secrets: Readonly<Record<ServerHost, string>>,
  state?: string,
): Promise<Deployment> {
  const rooms = { 'rooms.test': new Rooms(), 'rooms2.test': new Rooms() };
  for (const { host, id, name, picture } of defaultRooms) {
    rooms[host as RoomHost].change(id, 'name', name);
    rooms[host as RoomHost].change(id, 'picture', picture);
  }
  const journal = state === undefined ? undefined : await repeatChanges(rooms, state);

  const notifications: Notification[] = [];
  const release = { version: `v${version}` };
  const filesOf = (host: ServerHost) => new FileStore(state && path.join(state, host));
  const server = (name: ServerHost, answer: ServerAnswer): Server => {
    const keys = keyPairFrom('x25519', Buffer.from(secrets[name], 'hex'));
    return { name, keys, faults: {}, answer };
  };
  const servers = {
    'files.test': server('files.test', createFileServer(filesOf('files.test'), release)),
    'rooms.test': server(
      'rooms.test',
      createRoomServer(rooms['rooms.test'], filesOf('rooms.test')),
    ),
    'rooms2.test': server(
      'rooms2.test',
      createRoomServer(rooms['rooms2.test'], filesOf('rooms2.test')),
    ),
    'push.test': server('push.test', createPushServer(notifications)),
  };
  return {
    servers: new Map(Object.entries(servers)),
    controls: {
      serve: (host, answer) => {
        servers[host].answer = answer;
      },
      notifications,
      rooms: () =>
        ROOM_HOSTS.flatMap(host => rooms[host].all.map(room => recordOf(servers[host], room))),
      changeRoom: (id, kind, value) => {
        const host = ROOM_HOSTS.find(host => rooms[host].has(id)) ?? 'rooms.test';
        rooms[host].change(id, kind, value);
      },
      announceRelease: announced => {
        release.version = announced;
      },
    },
    close: () => journal?.close(),
  };
}

function recordOf({ name: host, keys }: Server, room: Room): RoomRecord {
  const { id, name, moderators, banned, messages } = room;
  return {
    address: `http://${host}/${id}?public_key=${keys.publicKey.toString('hex')}`,
    id,
    name,
    moderators: [...moderators],
    banned: [...banned],
    members: membersOf(room),
    messages: [...messages.values()],
  };
}

async function repeatChanges(
  rooms: RoomsByHost,
  state: string,
): Promise<Journal<RoomJournalEntry>> {
  const file = path.join(state, 'rooms.jsonl');
  const journal = await reopen<RoomJournalEntry>(file, entries => {
    for (const { host, room, kind, value } of entries) {
      rooms[host].change(room, kind, value);
    }
    return entries;
  });
  for (const host of ROOM_HOSTS) {
    rooms[host].onChange = change => journal.write({ host, ...change });
  }
  return journal;
}
