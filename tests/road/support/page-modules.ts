/** Modules that tests use inside a page. The build shares them with the page's own scripts, and so their state. */

export { findCountry } from '../../../src/core/countries';
export { log } from '../../../src/core/log';
export { callUtilsWorker } from '../../../src/core/worker/bridge';
export { Data } from '../../../src/data/data';
export { Storage } from '../../../src/data/item-store';
export * as settings from '../../../src/data/settings';
export { getPreview } from '../../../src/messaging/actions/get-preview';
export * as programSettings from '../../../src/messaging/actions/program-settings';
export { getConversationController } from '../../../src/messaging/conversations/controller';
export { getUnreadByConversation } from '../../../src/messaging/conversations/load-messages';
export {
  openConversationToSpecificMessage,
  openConversationWithMessages,
} from '../../../src/messaging/conversations/open-conversation';
export { saveMessage } from '../../../src/messaging/conversations/save-messages';
export { createClosedGroup } from '../../../src/messaging/groups/create-group';
export * as connection from '../../../src/shell/page/connection';
export { deleteAllLogs } from '../../../src/shell/page/logs';
export * as windowCalls from '../../../src/shell/page/window-calls';
export { updateDraftForConversation } from '../../../src/state/drafts';
export { loadEmojiPicker } from '../../../src/ui/kit/emoji-panel/load-picker';
export * as backlog from './backlog';
export * as callMeasures from './call-measures';
export * as calls from './calls';
export * as chats from './chats';
export * as fileMeasures from './file-measures';
export * as files from './files';
export * as messenger from './messenger';
export * as roomBacklog from './room-backlog';
export * as standstill from './standstill';
