/** All that the menu of a message offers. */
import { log } from '../../core/log';
import { toggleSelectedMessageId } from '../../state/conversations';
import { mayWriteIn } from '../../state/may-write-in';
import { updateMessageMoreInfoModal } from '../../state/modals';
import type { MessageRow } from '../../state/timeline';
import { ToastUtils } from '../../state/toasts';
import { getMessageById } from '../conversations/load-messages';
import { copyBodyToClipboard } from './copy-text';
import { deleteMessagesById, deleteMessagesByIdForEveryone } from './delete-messages';
import { addModerator, banUser, removeModerators, unbanUser } from './moderation';
import type { Operation } from './operation';
import { replyToMessage } from './reply';
import { saveOrFetchAttachment } from './save-attachment';

export interface MessageSubject extends MessageRow {
  /** Of an invitation. */
  readonly acceptUrl?: string;
  /** Of a payment. */
  readonly txnId?: string;
  /** The attachment that the menu was opened on, else the first one. */
  readonly attachmentIndex: number;
}

type MessageOperation = Operation<MessageSubject>;

const downloadAttachment: MessageOperation = {
  getLabel: () => i18n('downloadAttachment'),
  icon: 'downloadAttachment',
  isOffered: ({ attachments }) => Boolean(attachments?.length),
  run: message =>
    saveOrFetchAttachment({ ...message, messageId: message.id }, message.attachmentIndex),
};

const copy: MessageOperation = {
  getLabel: ({ text, acceptUrl }) => {
    if (text) {
      return i18n('copyMessage');
    }
    return i18n(acceptUrl ? 'copyAcceptUrl' : 'copyTxnId');
  },
  icon: 'copy',
  isOffered: subject => Boolean(getTextToCopy(subject)) && !subject.isDeleted,
  run: async subject => {
    // The text of the row is set for reading: its last words hang together.
    const written = subject.text && (await getMessageById(subject.id))?.get('body');
    await copyBodyToClipboard(written || getTextToCopy(subject));
  },
};

const getTextToCopy = ({ text, acceptUrl, txnId }: MessageSubject) =>
  text || acceptUrl || txnId || '';

/** The others must have it to know what the reply is about. */
export const takesReply = ({ direction, status, isDeleted }: MessageRow): boolean =>
  (direction === 'incoming' || status === 'sent' || status === 'read') && !isDeleted;

const reply: MessageOperation = {
  getLabel: () => i18n('replyToMessage'),
  icon: 'reply',
  isOffered: takesReply,
  run: ({ id, isBlocked, hasLeftGroup }) => {
    if (isBlocked) {
      ToastUtils.pushUnblockToSend();
    } else if (hasLeftGroup) {
      ToastUtils.pushYouLeftTheGroup();
    } else {
      replyToMessage(id);
    }
  },
};

const moreInfo: MessageOperation = {
  getLabel: () => i18n('moreInformation'),
  icon: 'infoCircle',
  // In secret groups, and where it tells why a message was not sent.
  isOffered: ({ conversationType, isPublic, status }) =>
    (conversationType === 'group' && !isPublic) || status === 'error',
  run: async ({ id }) => {
    const message = await getMessageById(id);
    if (!message) {
      log.warn(`Message ${id} not found in db`);
      return;
    }
    globalThis.inboxStore?.dispatch(updateMessageMoreInfoModal(message.getPropsForMessageDetail()));
  },
};

const resend: MessageOperation = {
  getLabel: () => i18n('resend'),
  icon: 'resend',
  isOffered: ({ status, direction }) => status === 'error' && direction === 'outgoing',
  run: async ({ id }) => {
    const message = await getMessageById(id);
    const conversation = message?.getConversation();
    if (conversation && mayWriteIn(conversation.getConversationModelProps())) {
      await message?.retrySend();
    }
  },
};

const select: MessageOperation = {
  getLabel: () => i18n('selectMessage'),
  icon: 'tickBoxCurve',
  isOffered: ({ isDeletable }) => isDeletable,
  run: ({ id }) => globalThis.inboxStore?.dispatch(toggleSelectedMessageId(id)),
};

const deleteForMe: MessageOperation = {
  getLabel: () => i18n('deleteJustForMe'),
  icon: 'delete',
  tone: 'red',
  isOffered: ({ isDeletable, isPublic }) => isDeletable && !isPublic,
  run: ({ id, convoId }) => deleteMessagesById([id], convoId),
};

const deleteForEveryone: MessageOperation = {
  getLabel: () => i18n('deleteForEveryone'),
  icon: 'twoMember',
  tone: 'red',
  isOffered: ({ isDeletableForEveryone }) => isDeletableForEveryone,
  run: ({ id, convoId }) => deleteMessagesByIdForEveryone([id], convoId),
};

const isModeratedByUs = ({ isPublic, weAreAdmin }: MessageSubject) => isPublic && weAreAdmin;

const banSender: MessageOperation = {
  getLabel: () => i18n('banUser'),
  icon: 'banIcon',
  tone: 'red',
  isOffered: isModeratedByUs,
  run: ({ convoId, sender }) => banUser(sender, convoId),
};

const unbanSender: MessageOperation = {
  getLabel: () => i18n('unbanUser'),
  icon: 'unBanIcon',
  isOffered: isModeratedByUs,
  run: ({ convoId, sender }) => unbanUser(sender, convoId),
};

const appointSender: MessageOperation = {
  getLabel: () => i18n('addAsModerator'),
  icon: 'addModerator',
  isOffered: subject => isModeratedByUs(subject) && !subject.isSenderAdmin,
  run: ({ convoId, sender }) => addModerator(convoId, sender),
};

const dismissSender: MessageOperation = {
  getLabel: () => i18n('removeFromModerators'),
  icon: 'removeFromModerators',
  isOffered: subject => isModeratedByUs(subject) && subject.isSenderAdmin,
  run: ({ convoId, sender }) => removeModerators(convoId, [sender]),
};

/** In the order of the menu. */
export const messageOperations: readonly MessageOperation[] = [
  downloadAttachment,
  copy,
  reply,
  moreInfo,
  resend,
  select,
  deleteForMe,
  deleteForEveryone,
  banSender,
  unbanSender,
  appointSender,
  dismissSender,
];
