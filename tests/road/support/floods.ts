/** What people, servers and nodes may send a flood of. Each begins one, and completes when the program has to do with it. */
import { expect } from 'vitest';
import type { LogEntry } from '../../../localnet';
import {
  type ECKeyPair,
  generateClosedGroupPublicKey,
  generateCurve25519KeyPairWithoutPrefix,
} from '../../../src/core/closed-group-keys';
import { DURATION } from '../../../src/core/constants';
import { fromHexToArray } from '../../../src/core/encoding';
import { OstrelService } from '../../../src/core/schema';
import { makeSlowPicture } from '../../support/hostile-files';
import { createPeer, type Peer, writeEnvelope, writeRoomMessage } from '../../support/peer';
import {
  meetSomebody,
  OTHER_ROOM,
  post,
  ROOM,
  type Scene,
  store,
  tellUser,
  wrap,
} from './flood-scene';
import { eventually } from './inspector';
import { press } from './sign-up';

const { CallMessage, Envelope, GroupContext, KeyPair } = OstrelService;
const { Type } = OstrelService.DataMessage.ClosedGroupControlMessage;

type Update = OstrelService.DataMessage.ClosedGroupControlMessage.Properties;

/** Closed groups have one to themselves. */
const GROUP_NAMESPACE = -10;

/**
 * What `count` counts is up to each flood: pictures, groups, posts or calls, but messages of a
 * thousand members each in `removals`, and in `keyPairs` a third of all that is sent.
 */
export type Flood = (scene: Scene, count: number) => Promise<void>;

/**
 * Calls `make` for one index after the other without waiting, so with an async `make` all the work
 * is under way at once and callers gather it with `Promise.all`.
 */
const repeat = <T>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, index) => make(index));

/** From now on. */
async function whenAsked({ network }: Scene, isIt: (entry: LogEntry) => boolean): Promise<void> {
  // Taken when the wait begins, so that a request from before it does not count. Callers therefore
  // wait only after the last of their flood is in place.
  const now = Date.now();
  await eventually(() => {
    if (!network.log.some(entry => entry.time >= now && isIt(entry))) {
      throw new Error('The program asks for nothing of the flood');
    }
  });
}

/**
 * Compares only the beginning, so `GET files/` fits whichever number the file has.
 */
const whenRoomIsAsked = (scene: Scene, what: string) =>
  whenAsked(scene, ({ node, method }) => node === 'rooms.test' && method.startsWith(what));

export const slowPictures: Flood = async (scene, count) => {
  const member = await createPeer();
  // The same picture serves every post, but `post` stores it anew under the next file number, so
  // each message points to an address of its own.
  const picture = makeSlowPicture();
  for (let number = 0; number < count; number += 1) {
    await post(scene, OTHER_ROOM, member, `Picture ${number}`, picture);
  }
  await whenRoomIsAsked(scene, 'GET files/');
};

/**
 * What it takes to write to the group later: where its messages are stored, the keys they are
 * sealed with, and the only admin.
 */
interface Group {
  readonly id: string;
  readonly keyPair: ECKeyPair;
  readonly creator: Peer;
}

const newKeyPair = async () => (await generateCurve25519KeyPairWithoutPrefix()) as ECKeyPair;
/**
 * Gives the keys the field names of the schema, for the invitation as well as for a `KeyPair`
 * message.
 */
const encode = ({ publicKeyData, privateKeyData }: ECKeyPair) => ({
  publicKey: publicKeyData,
  privateKey: privateKeyData,
});

/** Of somebody whom the user knows, with the user in them. */
async function makeGroups(scene: Scene, count: number): Promise<Group[]> {
  // The creator is met first, so the invitations come from a contact whom the user has already
  // accepted.
  const creator = await meetSomebody(scene);
  const groups = await Promise.all(
    repeat(count, async () => ({
      id: await generateClosedGroupPublicKey(),
      keyPair: await newKeyPair(),
      creator,
    })),
  );
  const invitations = groups.map(({ id, keyPair }) => ({
    type: Type.NEW,
    publicKey: fromHexToArray(id),
    name: 'Group',
    members: [creator, scene.user].map(member => fromHexToArray(member.id)),
    admins: [fromHexToArray(creator.id)],
    encryptionKeyPair: encode(keyPair),
  }));
  // Completes when nodes have taken the invitations. That the program follows a group shows only
  // when `changeGroup` sees it ask for that group's messages.
  await tellUser(
    scene,
    creator,
    invitations.map(closedGroupControlMessage => ({
      dataMessage: { timestamp: Date.now(), closedGroupControlMessage },
    })),
  );
  return groups;
}

export const invitations: Flood = async (scene, count) => {
  await makeGroups(scene, count);
};

/**
 * Stores the updates in the group's own swarm and waits until the program retrieves from there.
 * Whoever passes another `key` makes messages that the group's key pair does not open.
 */
async function changeGroup(
  scene: Scene,
  { id, keyPair, creator }: Group,
  updates: readonly Update[],
  key = keyPair.publicKeyData,
): Promise<void> {
  // Here the id goes as the bytes of its hexadecimal text, while the invitation carries the bytes
  // that this text stands for.
  const group = { id: new TextEncoder().encode(id), type: GroupContext.Type.DELIVER };
  const envelopes = await Promise.all(
    updates.map((closedGroupControlMessage, index) => {
      // The index keeps the times apart and in order though many updates are made within one
      // millisecond: three made at 1000 get 1000, 1001 and 1002.
      const timestamp = Date.now() + index;
      const dataMessage = { timestamp, group, closedGroupControlMessage };
      const changes = { type: Envelope.Type.CLOSED_GROUP_MESSAGE, source: id, timestamp };
      return writeEnvelope(creator, key, { dataMessage }, changes);
    }),
  );
  await store(scene, id, envelopes, GROUP_NAMESPACE);
  await whenAsked(scene, ({ method, id: asked }) => method === 'retrieve' && asked === id);
}

/** In thousands. */
export const removals: Flood = async (scene, count) => {
  const [group] = await makeGroups(scene, 1);
  // An id is one leading byte and 32 random ones, so the removed are practically all different and
  // none of them is in the group. A count of 3 makes 3 messages with 3000 ids, or 99,000 bytes of
  // them.
  const makeId = () => Uint8Array.from([0xc7, ...crypto.getRandomValues(new Uint8Array(32))]);
  const removal = () => ({ type: Type.MEMBERS_REMOVED, members: repeat(1000, makeId) });
  await changeGroup(scene, group as Group, repeat(count, removal));
};

/** After twice as many messages that none of them opens. */
export const keyPairs: Flood = async (scene, count) => {
  const group = (await makeGroups(scene, 1))[0] as Group;
  // Only the public half is kept, so nobody has the key that would open what is sealed with it.
  const unknown = (await newKeyPair()).publicKeyData;
  const rename = { type: Type.NAME_CHANGE, name: 'Nobody reads it' };
  // For a count of 50 these are 100 messages. They are stored, and the group is asked for, before
  // the first key pair is sent.
  await changeGroup(scene, group, Array(2 * count).fill(rename), unknown);
  const publicKey = fromHexToArray(scene.user.id);
  const makeUpdate = async () => {
    const keyPair = KeyPair.encode(encode(await newKeyPair())).finish();
    // `writeEnvelope` serves only to seal the pair for the user: the content is taken out of the
    // envelope and the rest dropped. The key is the id without its first byte, whereas the wrapper
    // names the whole id.
    const sealed = await writeEnvelope(group.creator, publicKey.subarray(1), keyPair);
    const encryptedKeyPair = Envelope.decode(sealed).content as Uint8Array;
    return { type: Type.ENCRYPTION_KEY_PAIR, wrappers: [{ publicKey, encryptedKeyPair }] };
  };
  // Without a `key` these go out under the pair from the invitation, which the user has, however
  // many newer pairs came before.
  await changeGroup(scene, group, await Promise.all(repeat(count, makeUpdate)));
};

/** The member of the user's swarm that the program asks just now. */
export const oldMessages: Flood = async ({ network, user }, count) => {
  // The node is known only from the log, so the program must have polled for the user at least
  // once before this flood.
  const lastPoll = network.log.findLast(
    ({ method, id }) => method === 'retrieve' && id === user.id,
  );
  const peer = await createPeer();
  const key = fromHexToArray(user.id).subarray(1);
  const expiration = Date.now() + DURATION.DAYS;
  const messages = await Promise.all(
    repeat(count, async index => {
      // An hour back and a millisecond apart, while the expiration lies a day ahead: old messages,
      // but none that has run out.
      const timestamp = Date.now() - DURATION.HOURS + index;
      const envelope = await writeEnvelope(
        peer,
        key,
        { dataMessage: { body: 'Old' } },
        { timestamp },
      );
      // A hash of its own makes each a separate message.
      return { hash: `old ${index}`, data: wrap(envelope), timestamp, expiration };
    }),
  );
  const body = JSON.stringify({ messages });
  // The messages are never stored, but are the node's ready-made answer. It has no `hash` at its
  // top, so `store` passes on to the next node of the swarm when it gets this one.
  network.setFaults(String(lastPoll?.node), { storageAnswer: { status: 200, body } });
};

/** Of one member. What a friend writes afterwards stands behind them. */
export const posts: Flood = async (scene, count) => {
  const member = await createPeer();
  // Puts all posts into the past: 1000 of them bear the times from 1000 ms to 1 ms before now, so
  // a later message has a later time too.
  const startedAt = Date.now() - count;
  for (let number = 0; number < count; number += 1) {
    scene.network.changeRoom(
      ROOM,
      'message',
      await writeRoomMessage(member, `Post ${number}`, startedAt + number),
    );
  }
  await whenRoomIsAsked(scene, 'POST compact_poll');
};

/** One post, which the server gives ever new numbers and times. */
export const copies: Flood = async (scene, count) => {
  // Written a single time, outside the loop, so that the copies differ in nothing that the sender
  // made. For a count of 100 their times run from the first one to 99 above it.
  const message = await writeRoomMessage(await createPeer(), 'Once', Date.now() - count);
  for (let number = 0; number < count; number += 1) {
    scene.network.changeRoom(ROOM, 'message', {
      ...message,
      timestamp: message.timestamp + number,
    });
  }
  await whenRoomIsAsked(scene, 'POST compact_poll');
};

/** While calls are off. The user closes the dialog that says so. */
export const calls: Flood = async (scene, count) => {
  const { program, page } = scene.user;
  const caller = await meetSomebody(scene);
  const readNotices = () =>
    program.run(page, ({ Data }, id) => Data.getCallMessagesByConversation(id), caller.id);
  // Counts from 1 because the number is also that of the notices expected. The next offer goes out
  // only when the conversation holds exactly that many, so a missing or doubled notice ends in a
  // failure.
  for (let number = 1; number <= count; number += 1) {
    const callMessage = { type: CallMessage.Type.OFFER, uuid: crypto.randomUUID(), sdps: ['v=0'] };
    await tellUser(scene, caller, [{ callMessage }]);
    await eventually(async () => expect(await readNotices()).toHaveLength(number));
    // Done once, when the first notice is there; the later rounds press nothing.
    if (number === 1) {
      await press(page, 'Cancel');
    }
  }
};
