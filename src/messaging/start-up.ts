/** What the messenger begins with once the inbox shows, and what it looks after while it runs. */
import { DURATION } from '../core/constants';
import { log } from '../core/log';
import { getOurPubKeyStrFromCache } from '../core/own-identity';
import { Data } from '../data/data';
import { Storage } from '../data/item-store';
import { hasSyncedInitialConfigurationItem, lastAvatarUploadTimestamp } from '../data/items';
import { OpenGroupData } from '../data/open-groups';
import { settings } from '../data/settings';
import { returnToFirstGuards } from '../network/paths';
import { getSwarmPollingInstance } from '../network/polling';
import { forceRefreshRandomSnodePool } from '../network/pool-refresh';
import { send } from '../shell/page/connection';
import { readyForUpdates } from '../shell/page/window-calls';
import { askToConfirm, closeConfirmation } from '../state/confirmation';
import type { MivraStore } from '../state/store';
import { syncConfigurationIfNeeded } from './account/configuration-sync';
import { uploadOurAvatar } from './actions/own-avatar';
import { checkLinkOnceOnline } from './actions/vyn-verification';
import { cleanUpOldDecryptedMedias } from './attachments/decrypted-media';
import { getLatestDesktopReleaseFileToFsV2 } from './attachments/file-server';
import { followDevices } from './calls/call-devices';
import { ringForCalls } from './calls/ringing';
import { getConversationController } from './conversations/controller';
import { tellApprovals } from './conversations/message-requests';
import { eraseDiscardedMessages } from './conversations/remove-messages';
import { completeClosedGroupUpdates } from './groups/update-group';
import { handleLeftOver } from './receiving/intake';
import { loadDefaultRooms } from './rooms/load-default-rooms';
import { getOpenGroupManager } from './rooms/room-manager';
import { resumeSending } from './sending/resume-sending';

/** The file server forgets an avatar some days later. */
const AVATAR_LIFE_MS = 14 * DURATION.DAYS;

/** Started in this order. None waits for another, nor keeps it from its work. */
const START_UP_TASKS: readonly (() => Promise<unknown>)[] = [
  eraseDiscardedMessages,
  tellApprovals,
  resumeSending,
  completeClosedGroupUpdates,
  removeAllV1OpenGroups,
  recountUnread,
  translateLastMessages,
  Data.generateAttachmentKeyIfEmpty,
  () => getOpenGroupManager().startPolling(),
  approveOurselves,
  syncConfigurationOnceKnown,
  () => getSwarmPollingInstance().start(),
  loadDefaultRooms,
  triggerAvatarReUploadIfNeeded,
  askEnablingOpengroupPruningIfNeeded,
];

export function doAppStartUp(): void {
  START_UP_TASKS.forEach(runAlone);
}

/** Answers a function that ends it. */
export function startMaintenance(store: MivraStore): () => void {
  const ends = [ringForCalls(store), followDevices(), checkLinkOnceOnline()];
  const timers = [
    setInterval(runAlone, DURATION.HOURS, async () => cleanUpOldDecryptedMedias()),
    setInterval(runAlone, DURATION.MINUTES, fetchReleaseFromFSAndUpdateMain),
    setInterval(runAlone, DURATION.MINUTES, completeClosedGroupUpdates),
    setInterval(runAlone, DURATION.MINUTES, handleLeftOver),
    setTimeout(runAlone, 5 * DURATION.MINUTES, forceRefreshRandomSnodePool),
    setInterval(runAlone, DURATION.HOURS, forceRefreshRandomSnodePool),
    setInterval(runAlone, DURATION.HOURS, returnToFirstGuards),
    // Many start before their network is there, and end within the day.
    setInterval(runAlone, DURATION.HOURS, triggerAvatarReUploadIfNeeded),
    setInterval(runAlone, DURATION.HOURS, syncConfigurationOnceKnown),
  ];
  return () => {
    timers.forEach(clearTimeout);
    for (const end of ends) {
      end();
    }
  };
}

async function runAlone(task: () => Promise<unknown>): Promise<void> {
  try {
    await task();
  } catch (error) {
    log.error(`${task.name || 'A task'} failed:`, error);
  }
}

/** The program may have ended after messages were read, and before that was counted. */
export async function recountUnread(): Promise<void> {
  const conversations = getConversationController().getConversations();
  for (const conversation of conversations.filter(it => it.get('unreadCount'))) {
    await conversation.updateUnread();
  }
}

/** The language that the list of chats tells in what happened last. */
const LIST_LOCALE = 'last-messages-locale';

/** Each chat keeps that line as it was written. */
export async function translateLastMessages(): Promise<void> {
  const locale = i18n.getLocale();
  if (Storage.get(LIST_LOCALE) === locale) {
    return;
  }
  for (const conversation of getConversationController().getConversations()) {
    await conversation.refreshLastMessage();
  }
  await Storage.put(LIST_LOCALE, locale);
}

/** Social groups of the first version, whose servers are gone. */
export async function removeAllV1OpenGroups(): Promise<void> {
  const candidates = await Data.getAllOpenGroupV1Conversations();
  // Read last: a room that is joined meanwhile has its record before its conversation.
  const rooms = await OpenGroupData.getAllV2OpenGroupRooms();
  for (const { id } of candidates) {
    // A room of today may be called "1", too.
    if (!rooms.has(id)) {
      log.info(`deleting v1convo : ${id}`);
      await runAlone(() => getConversationController().deleteContact(id));
    }
  }
}

async function approveOurselves(): Promise<void> {
  // Ours may be among the records that cannot be read.
  const ourselves = await getConversationController().getOrCreateAndWait(
    getOurPubKeyStrFromCache(),
    'private',
  );
  await ourselves.setDidApproveMe(true);
}

/** A device that was just restored has nothing to tell yet. */
async function syncConfigurationOnceKnown(): Promise<void> {
  if (await Data.getItemById(hasSyncedInitialConfigurationItem)) {
    await syncConfigurationIfNeeded();
  }
}

export async function triggerAvatarReUploadIfNeeded(): Promise<void> {
  const lastUpload = Number((await Data.getItemById(lastAvatarUploadTimestamp))?.value) || 0;
  // A time in the future comes from a clock that was wrong.
  if (Math.abs(Date.now() - lastUpload) > AVATAR_LIFE_MS) {
    log.info('Reuploading avatar...');
    await uploadOurAvatar();
  }
}

let latestRelease: string | undefined;

async function fetchReleaseFromFSAndUpdateMain(): Promise<void> {
  const version = await getLatestDesktopReleaseFileToFsV2();
  if (version && version !== latestRelease) {
    latestRelease = version;
    log.info('[updater] fetched latest release from fsv2: ', version);
    send('latestRelease', version);
    readyForUpdates();
  }
}

/** Accounts of today have an answer from the beginning. */
async function askEnablingOpengroupPruningIfNeeded(): Promise<void> {
  if (settings.roomPruning.get() !== undefined) {
    return;
  }
  const answer = async (isEnabled: boolean) => {
    await settings.roomPruning.set(isEnabled);
    closeConfirmation();
  };
  askToConfirm({
    title: i18n('pruningSocialgroupDialogTitle'),
    message: i18n('pruningSocialgroupDialogMessage'),
    messageSub: i18n('pruningSocialgroupDialogSubMessage'),
    okText: i18n('enable'),
    cancelText: i18n('keepDisabled'),
    isUnasked: true,
    onClickOk: () => answer(true),
    onClickClose: () => answer(false),
    showExitIcon: false,
  });
}
