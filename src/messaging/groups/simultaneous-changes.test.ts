/**
 * Changes to a group that its members make within seconds, on simulated devices, some of which are killed meanwhile. In the end
 * all must know the same group and read each other, and nobody else may read anything.
 *
 * More rounds, with what happened in those that fail: `SEEDS=1000 npx vitest run src/messaging/groups/simultaneous-changes.test.ts`
 */
import { beforeAll, expect, test } from 'vitest';
import { createPeer, type Peer } from '../../../tests/support/peer';
import { SimulatedDevice, SimulatedDevices } from '../../../tests/support/simulated-devices';
import { ECKeyPair } from '../../core/closed-group-keys';
import { DURATION } from '../../core/constants';
import { fromBase64ToArray, toHex } from '../../core/encoding';
import { setLogOutput } from '../../core/log';
import { removeMessagePadding } from '../../core/padding';
import { OstrelService } from '../../core/schema';
import { openSealedPayload } from '../../core/sealed-payload';

const SEEDS = Number(process.env.SEEDS ?? 2);
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);

setLogOutput(() => {});

type Action = 'add' | 'remove' | 'write' | 'rename' | 'leave';

interface Plan {
  /** As often as something is named, as likely it is. */
  readonly actions: readonly Action[];
  readonly count: number;
  /** Else only the creator's two devices do anything. */
  readonly isForAll: boolean;
  /** The device that is killed never starts again. */
  readonly isKilledForGood?: true;
}

const PLANS: Readonly<Record<string, Plan>> = {
  'two devices of the creator let somebody in again': {
    actions: ['add'],
    count: 2,
    isForAll: false,
  },
  'two devices of the creator let in and remove': {
    actions: ['add', 'add', 'remove'],
    count: 3,
    isForAll: false,
  },
  'one of two devices of the creator is killed for good as they let somebody in': {
    actions: ['add'],
    count: 2,
    isForAll: false,
    isKilledForGood: true,
  },
  'everybody changes something': {
    actions: ['add', 'add', 'remove', 'write', 'rename', 'leave'],
    count: 5,
    isForAll: true,
  },
};

let peers: Peer[];
beforeAll(async () => {
  peers = await Promise.all(Array.from({ length: 5 }, createPeer));
});

const cases = Object.entries(PLANS).flatMap(([name, plan]) =>
  Array.from({ length: SEEDS }, (_, index) => [name, FIRST_SEED + index, plan] as const),
);

test.each(cases)('%s, round %i', async (_name, seed, plan) => {
  const world = await SimulatedDevices.open(seed);
  const [creator, bob, carol, dave, erin] = peers as [Peer, Peer, Peer, Peer, Peer];
  const devices = Object.entries({
    A1: creator,
    A2: creator,
    B: bob,
    C: carol,
    D: dave,
    E: erin,
  }).map(([name, owner]) => new SimulatedDevice(world, name, owner));
  try {
    const events = await world.clock.run(live(world, devices, plan));
    const running = devices.filter(({ isRunning }) => isRunning);
    expect(await world.clock.run(findFaults(world, running)), events.join('\n')).toEqual([]);
  } finally {
    for (const device of devices) {
      device.end();
    }
  }
});

const ids = () => peers.map(({ id }) => id);
const nameOf = (id: string) => 'ABCDE'[ids().indexOf(id)] ?? '?';

/** Gives what happened. */
async function live(
  world: SimulatedDevices,
  devices: readonly SimulatedDevice[],
  { actions, count, isForAll, isKilledForGood }: Plan,
): Promise<string[]> {
  const { clock } = world;
  const [creator, ...others] = ids() as [string, ...string[]];
  const former = others.slice(2);
  await Promise.all(devices.map(device => device.start(ids())));
  const [{ program }] = devices as [SimulatedDevice];
  await program.create('Hikers', others);
  await clock.wait(30 * DURATION.SECONDS);
  for (const id of former) {
    await program.remove(id);
  }
  await clock.wait(30 * DURATION.SECONDS);

  const events: string[] = [];
  const note = (...words: string[]) =>
    events.push([clock.now % DURATION.HOURS, ...words].join(' '));
  const isCreators = ({ owner }: SimulatedDevice) => owner.id === creator;
  const act = async () => {
    await world.waitUpTo(count * DURATION.SECONDS);
    const able = devices.filter(
      it => it.isRunning && it.program.readGroup().isIn && (isForAll || isCreators(it)),
    );
    const device = able.length > 0 && world.pick(able);
    const action = world.pick(actions);
    const id = world.pick(action === 'add' ? former : others);
    // Only the creator removes, and the group ends without them.
    if (
      device &&
      isCreators(device) !== (action === 'leave') &&
      (action !== 'remove' || isCreators(device))
    ) {
      note(device.name, action, nameOf(id));
      const done = device.program[action](id);
      // Whoever is killed never ends.
      await Promise.race([done, clock.wait(5 * DURATION.SECONDS)]);
    }
  };
  const kill = async () => {
    await world.waitUpTo(count * DURATION.SECONDS);
    const device = world.pick(isForAll ? devices : devices.filter(isCreators));
    note(device.name, 'is killed');
    device.kill();
    if (isKilledForGood) {
      return;
    }
    await world.waitUpTo(DURATION.MINUTES);
    note(device.name, 'starts');
    await device.start(ids());
  };
  await Promise.all([kill(), ...Array.from({ length: count }, act)]);
  await clock.wait(4 * DURATION.MINUTES);
  return events;
}

async function findFaults(
  world: SimulatedDevices,
  devices: readonly SimulatedDevice[],
): Promise<string[]> {
  const [first] = devices as [SimulatedDevice];
  const { id: groupId = '', members: memberIds, zombies, name } = first.program.readGroup();
  const describe = (list: readonly string[], title = '') =>
    `${list.map(nameOf).sort().join('')} ${title}`;
  const members = devices.filter(({ owner }) => memberIds.includes(owner.id));
  const faults = members.flatMap(device => {
    const group = device.program.readGroup();
    const [known, all] = [describe(group.members, group.name), describe(memberIds, name)];
    return known === all && group.isIn ? [] : [`${device.name} knows ${known} of ${all}`];
  });

  const takenBefore = world.taken.length;
  for (const device of members) {
    await device.program.write(`by ${device.name}`);
    await world.clock.wait(1);
  }
  await world.clock.wait(DURATION.MINUTES);
  for (const { connection, name: reader } of members) {
    const texts = connection.prepare('SELECT body FROM messages').pluck().all();
    const missing = members.filter(writer => !texts.includes(`by ${writer.name}`));
    faults.push(...missing.map(writer => `${reader} reads nothing by ${writer.name}`));
  }
  const last = new Set(world.taken.slice(takenBefore).map(({ hash }) => hash));
  // Whoever leaves by themselves keeps the present key until the creator removes them for good.
  for (const peer of peers.filter(({ id }) => ![...memberIds, ...zombies].includes(id))) {
    const texts = await eavesdrop(world, peer, groupId, last);
    faults.push(
      ...texts.map(text => `${nameOf(peer.id)} is out and reads what is written ${text}`),
    );
  }
  return faults;
}

const { Content, Envelope, KeyPair, WebSocketMessage } = OstrelService;
/** On the network of the devices. */
const WALLET_ADDRESS_LENGTH = 97;

/** What somebody reads of the given messages who fetches all that lies in the swarms, and keeps each key they ever got. */
async function eavesdrop(
  { taken }: SimulatedDevices,
  { id, identity }: Peer,
  groupId: string,
  hashes: ReadonlySet<string>,
): Promise<string[]> {
  const ownKey = ECKeyPair.fromKeyPair(identity);
  const groupKeys: ECKeyPair[] = [];
  const texts = new Set<string>();
  const learn = ({ publicKey, privateKey }: OstrelService.KeyPair.Properties) => {
    const isNew = !groupKeys.some(key => toHex(key.publicKeyData) === toHex(publicKey));
    if (isNew) {
      groupKeys.push(new ECKeyPair(publicKey, privateKey));
    }
    return isNew;
  };
  let learnsMore = true;
  while (learnsMore) {
    learnsMore = false;
    for (const message of taken.filter(it => it.id === id || it.id === groupId)) {
      const { request } = WebSocketMessage.decode(fromBase64ToArray(message.data));
      const { content } = Envelope.decode(request?.body ?? new Uint8Array());
      const body = await openWithAny(content, message.id === id ? [ownKey] : groupKeys);
      const { dataMessage } = Content.decode(body ? removeMessagePadding(body) : new Uint8Array());
      const { encryptionKeyPair, wrappers = [] } = dataMessage?.closedGroupControlMessage ?? {};
      if (encryptionKeyPair) {
        learnsMore = learn(encryptionKeyPair) || learnsMore;
      }
      for (const { encryptedKeyPair } of wrappers.filter(it => toHex(it.publicKey) === id)) {
        const pair = await openWithAny(encryptedKeyPair, [ownKey]);
        learnsMore = (pair !== undefined && learn(KeyPair.decode(pair))) || learnsMore;
      }
      if (dataMessage?.body && hashes.has(message.hash)) {
        texts.add(dataMessage.body);
      }
    }
  }
  return [...texts];
}

async function openWithAny(
  sealed: Uint8Array | null | undefined,
  keys: readonly ECKeyPair[],
): Promise<Uint8Array | undefined> {
  for (const key of keys) {
    try {
      return (await openSealedPayload(sealed ?? new Uint8Array(), key, WALLET_ADDRESS_LENGTH)).body;
    } catch {
      // The next one may fit.
    }
  }
  return undefined;
}
