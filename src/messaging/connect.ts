/**
 * Joins the rooms: fills what lower rooms, and lower folders of this one, leave open. Each gets one record, so that a
 * member that nobody fills does not compile.
 */
import type { NetworkFile } from '../core/network-file';
import { identitySources } from '../core/own-identity';
import { pageGlobals } from '../core/page-globals';
import { Data } from '../data/data';
import { getNumber, Storage } from '../data/item-store';
import {
  type NetworkStatusView,
  networkSurroundings,
  type PolledConversation,
} from '../network/surroundings';
import { updateIsOnline, updateOnionPaths } from '../state/network-status';
import { stateSurroundings } from '../state/surroundings';
import { forceSyncConfigurationNowIfNeeded } from './account/configuration-sync';
import { handleConfigurationMessage } from './account/received-configuration';
import { getAlreadyDecryptedMediaUrl, getDecryptedMediaUrl } from './attachments/decrypted-media';
import { attachmentsSurroundings } from './attachments/surroundings';
import { computePeaks } from './attachments/waveforms';
import { handleCallMessage } from './calls/received-call-messages';
import { callsSurroundings } from './calls/surroundings';
import { BlockedNumberController } from './conversations/blocked-contacts';
import { getConversationController } from './conversations/controller';
import type { ConversationModel } from './conversations/conversation';
import { getConversationUnsafe } from './conversations/registry';
import { conversationsSurroundings } from './conversations/surroundings';
import { Notifications } from './desktop-notifications';
import { handleMessageFinished } from './groups/after-sending';
import { prepareMessage } from './groups/before-sending';
import { helpWithOldKeyPair } from './groups/key-distribution';
import { leaveClosedGroup } from './groups/leave-group';
import { handleClosedGroupControlMessage } from './groups/received-changes';
import { handleRequest, queueAllCachedOfAccount } from './receiving/intake';
import { receivingSurroundings } from './receiving/surroundings';
import { postMessage } from './rooms/post-message';
import {
  downloadFileOpenGroupV2,
  downloadFileOpenGroupV2ByUrl,
  uploadFileOpenGroupV2,
} from './rooms/room-calls';
import { getOpenGroupManager } from './rooms/room-manager';
import { roomsSurroundings } from './rooms/surroundings';
import { sendsOfConversations } from './sending/sends-of-conversations';
import { sendingSurroundings } from './sending/surroundings';

export function connectMessaging(network: NetworkFile): void {
  identitySources.fill({
    getItemById: Data.getItemById,
    getNumber,
    getSetting: Storage.get,
    getConversation: id => getConversationUnsafe(id)?.attributes,
    getLatestClosedGroupEncryptionKeyPair: Data.getLatestClosedGroupEncryptionKeyPair,
  });
  networkSurroundings.fill({
    store: Data,
    statusView,
    conversations: {
      get: id => {
        const conversation = getConversationUnsafe(id);
        return conversation && toPolled(conversation);
      },
      getAll: () => getConversationController().getConversations().map(toPolled),
    },
    handleRequest,
    pushServerHost: new URL(network.pushServer.url).hostname,
    seedCertificates: network.seedCertificates,
  });
  attachmentsSurroundings.fill({
    fileServer: network.fileServer,
    uploadFileOpenGroupV2,
    downloadFileOpenGroupV2,
    downloadFileOpenGroupV2ByUrl,
  });
  conversationsSurroundings.fill({
    ...sendsOfConversations,
    forceSyncConfigurationNowIfNeeded,
    handleCachedEnvelopesOf: queueAllCachedOfAccount,
    leaveClosedGroup,
    removeRoomFromPolledRooms: room => getOpenGroupManager().removeRoomFromPolledRooms(room),
    addNotification: Notifications.addNotification,
    clearByConversationID: Notifications.clearByConversationID,
    clearByMessageId: Notifications.clearByMessageId,
    clearIncomingCall: Notifications.clearIncomingCall,
    isOnline: () => pageGlobals.isOnline === true,
  });
  receivingSurroundings.fill({
    contentHandlers: {
      callMessage: handleCallMessage,
      configurationMessage: handleConfigurationMessage,
      closedGroupControlMessage: handleClosedGroupControlMessage,
    },
    helpWithOldKeyPair,
  });
  stateSurroundings.fill({
    blocked: BlockedNumberController,
    media: {
      getAlreadyDecryptedMediaUrl,
      getDecryptedMediaUrl,
      computePeaks,
    },
  });
  callsSurroundings.fill({ iceServers: network.iceServers });
  roomsSurroundings.fill({ defaultServer: network.roomServer });
  sendingSurroundings.fill({
    pushServer: network.pushServer,
    postMessage,
    prepareMessage,
    handleMessageFinished,
  });
}

const toPolled = (conversation: ConversationModel): PolledConversation => ({
  id: conversation.id,
  activeAt: conversation.get('active_at'),
  isMediumGroup: conversation.isMediumGroup(),
  isBlocked: conversation.isBlocked(),
  hasLeftOrWasKicked: Boolean(conversation.get('left') || conversation.get('isKickedFromGroup')),
});

/** Before there are screens, what it is told goes nowhere. */
const statusView: NetworkStatusView = {
  get isOnline() {
    return globalThis.inboxStore?.getState().onionPaths.isOnline ?? false;
  },
  get snodePaths() {
    return globalThis.inboxStore?.getState().onionPaths.snodePaths ?? [];
  },
  updateIsOnline: isOnline => globalThis.inboxStore?.dispatch(updateIsOnline(isOnline)),
  updateOnionPaths: paths => globalThis.inboxStore?.dispatch(updateOnionPaths(paths)),
};
