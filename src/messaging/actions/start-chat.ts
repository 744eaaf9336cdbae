/** Begins to talk with somebody whom the user names. */
import { escapeHtml } from '../../core/escape-html';
import { log } from '../../core/log';
import { PubKey } from '../../core/pubkey';
import { getMivraIDForWuxName } from '../../network/name-service';
import { askToConfirm } from '../../state/confirmation';
import { MivraButtonColor } from '../../state/look';
import { closeToast, ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import {
  openConversationWithMessages,
  showConversation,
  watchForTurningAway,
} from '../conversations/open-conversation';
import { meetAccount } from '../receiving/meet-account';

/** A toast's id. */
const REFUSAL = 'invalidPubKey';

/** Whether the text is a name of the name service, which takes a while to look up. */
export const isVynName = (text: string): boolean => text.trim().toLowerCase().endsWith('.zqv');

/**
 * Opens the chat with an account id or a name of the name service. Gives false, and says why, when there is none. Whoever
 * turns elsewhere while a name is looked up stays there.
 */
export async function startChat(typed: string): Promise<boolean> {
  const text = typed.trim();
  if (!text) {
    return refuse('please enter the Id or VYN');
  }
  if (isAccountId(text)) {
    await openChat(text);
    return true;
  }
  if (!isVynName(text)) {
    return refuse(i18n('invalidNumberError'));
  }
  const hasTurnedAway = watchForTurningAway();
  try {
    const id = await getMivraIDForWuxName(text);
    if (!isAccountId(id)) {
      throw new Error('Got a resolved VYN but the returned entry is not a valid mivraID');
    }
    if (!hasTurnedAway()) {
      await openChat(id, text);
    }
    return true;
  } catch (error) {
    log.warn('failed to resolve vyn name', text, error);
    return refuse(i18n('failedResolveWux'));
  }
}

/** With somebody whom a message names. Strangers may have sent it, so those are asked about first. */
export function startSharedChat(id: string, isIncoming: boolean): void {
  if (!isIncoming) {
    openChat(id);
    return;
  }
  askToConfirm({
    title: 'Start chat now?',
    message: 'Do you want to chat with this contact now?',
    okText: 'Start Chatting',
    okTheme: MivraButtonColor.Primary,
    iconShow: true,
    mivraIcon: 'avatar',
    iconSize: 31,
    onClickOk: () => openChat(id),
  });
}

const isAccountId = (text: string): boolean => PubKey.validateWithError(text) === undefined;

/** Asks first where a secret group has the id: the group would end. */
async function openChat(givenId: string, vyn?: string): Promise<void> {
  // It told of an earlier try, and would seem to tell of this chat.
  closeToast(REFUSAL);
  // One account has one conversation, however its id was written.
  const conversationKey = `c7${PubKey.remove05PrefixIfNeeded(givenId).toLowerCase()}`;
  const open = async () => {
    await meetAccount(conversationKey);
    await openConversationWithMessages({ conversationKey, vyn });
  };
  const known = getConversationController().get(conversationKey);
  if (!known?.isClosedGroup()) {
    await open();
    return;
  }
  askToConfirm({
    title: i18n('groupHasIdTitle'),
    message: i18n('groupHasIdMessage', escapeHtml(known.getTitle())),
    okText: i18n('leaveGroup'),
    okTheme: MivraButtonColor.Danger,
    onClickOk: open,
  });
}

/** With whom the user clicked. Groups have a picture to click, too. */
export async function openChatOf(conversationKey: string): Promise<void> {
  await getConversationController().getOrCreateAndWait(conversationKey, 'private');
  await showConversation(conversationKey);
}

function refuse(reason: string): false {
  ToastUtils.pushToastError(REFUSAL, reason);
  return false;
}
