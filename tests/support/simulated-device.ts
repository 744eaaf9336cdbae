/** The program of a simulated device: what the main window's page does, without its screens. `simulated-devices.ts` runs it. */
import { toHex } from '../../src/core/encoding';
import type { NetworkFile } from '../../src/core/network-file';
import { startUtilsWorker } from '../../src/core/worker/bridge';
import { initData } from '../../src/data/channel';
import { Data } from '../../src/data/data';
import { getNumber, Storage, saveWalletAddress, setLocalPubKey } from '../../src/data/item-store';
import { hasSyncedInitialConfigurationItem } from '../../src/data/items';
import { connectMessaging } from '../../src/messaging/connect';
import { getConversationController } from '../../src/messaging/conversations/controller';
import { createClosedGroup } from '../../src/messaging/groups/create-group';
import { isIn } from '../../src/messaging/groups/group-conversation';
import { leaveClosedGroup } from '../../src/messaging/groups/leave-group';
import {
  completeClosedGroupUpdates,
  initiateClosedGroupUpdate,
} from '../../src/messaging/groups/update-group';
import { queueAllCached } from '../../src/messaging/receiving/intake';
import { resumeSending } from '../../src/messaging/sending/resume-sending';
import { handleTimestampOffset } from '../../src/network/network-time';
import { getSwarmPollingInstance } from '../../src/network/polling';
import { networkSurroundings } from '../../src/network/surroundings';
import { fillPart } from './fill-part';
import type { Peer } from './peer';
import type { DeviceSurroundings } from './simulated-devices';
import { InProcessWorker } from './utils-worker';

declare global {
  var surroundings: DeviceSurroundings;
}

/**
 * Read once, as the bundle is evaluated. Each run is handed a `globalThis` of its own that
 * inherits from the real one, so devices in the same process get different databases and networks
 * here.
 */
const { database, network } = globalThis.surroundings;

/**
 * Serves first starts and restarts alike. The surroundings are filled before anything uses them,
 * and the account must exist before conversations load and contacts are made.
 */
async function start(owner: Peer, contacts: readonly string[]): Promise<void> {
  initData(database);
  startUtilsWorker.fill(() => new InProcessWorker());
  connectMessaging({ pushServer: { url: 'http://push.test' } } as NetworkFile);
  fillPart(networkSurroundings, {
    statusView: {
      isOnline: true,
      snodePaths: [],
      updateIsOnline: () => {},
      updateOnionPaths: () => {},
    },
  });
  // Every node is reported to have the device's own simulated time, before anything is sent.
  for (const node of network.swarm) {
    handleTimestampOffset(Date.now(), node);
  }
  await Storage.fetch();
  // The database outlives a killed run. A stored number therefore means a restart, which keeps its
  // account and contacts instead of making them again.
  const isNew = !getNumber();
  if (isNew) {
    await signUp(owner);
  }
  await getConversationController().load();
  if (isNew) {
    await meet([owner.id, ...contacts]);
  }
  // Not awaited, so `start` goes on while work left over from an earlier run is taken up.
  void resumeSending();
  void completeClosedGroupUpdates();
  getSwarmPollingInstance().start();
  await queueAllCached();
  // This is the run's own `setInterval`, on simulated time: it fires once a simulated minute and
  // falls silent when the device is killed.
  setInterval(completeClosedGroupUpdates, 60_000);
}

async function signUp({ identity }: Peer): Promise<void> {
  await Storage.put('identityKey', identity);
  await setLocalPubKey(toHex(identity.pubKey));
  await saveWalletAddress('z'.repeat(97));
  for (const item of ['hasSeenHardfork170', 'hasSeenHardfork180']) {
    await Data.createOrUpdateItem({ id: item, value: true });
  }
  const knownSince = { value: true, timestamp: Date.now() };
  await Data.createOrUpdateItem({ id: hasSyncedInitialConfigurationItem, ...knownSince });
}

/**
 * One contact after the other, each committed before the next. Approval is set in both directions,
 * and the id doubles as the display name.
 */
async function meet(ids: readonly string[]): Promise<void> {
  for (const id of ids) {
    const contact = await getConversationController().getOrCreateAndWait(id, 'private');
    contact.set({ isApproved: true, didApproveMe: true, profile: { displayName: id } });
    await contact.commit();
  }
}

const findGroup = () =>
  getConversationController()
    .getConversations()
    .find(conversation => conversation.isMediumGroup());

/** A device has one group at most. */
function readGroup() {
  // Without a group, `id` and `name` are undefined, `isIn` is false and both lists are empty.
  const group = findGroup();
  const { name, members = [], zombies = [] } = group?.attributes ?? {};
  return { id: group?.id, isIn: Boolean(group && isIn(group)), name, members, zombies };
}

async function write(body: string): Promise<void> {
  await findGroup()?.sendMessage({ body });
}

/**
 * Does nothing unless the device is in a group. `changeMembers` gets the current members and
 * returns the whole new list; without a `name` the group keeps its own.
 */
async function edit(changeMembers: (members: string[]) => string[], name?: string): Promise<void> {
  const group = findGroup();
  if (group && isIn(group)) {
    const members = changeMembers(group.get('members'));
    await initiateClosedGroupUpdate(group.id, name ?? group.get('name') ?? '', members);
  }
}

export const program = {
  start,
  create: createClosedGroup,
  // The set keeps a member from being listed twice: adding b to [a, b] gives [a, b] again, and the
  // update is still initiated.
  add: (id: string) => edit(members => [...new Set([...members, id])]),
  remove: (id: string) => edit(members => members.filter(member => member !== id)),
  rename: (name: string) => edit(members => members, name),
  leave: async () => leaveClosedGroup(findGroup()?.id ?? ''),
  write,
  readGroup,
};

/**
 * Other files need only this type: importing the module itself would evaluate it outside a run,
 * where `surroundings` is not set.
 */
export type DeviceProgram = typeof program;
