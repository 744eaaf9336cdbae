/** The store of the screens beside an account of `conversations`, for what reads it as well as telling it. */
import { BlockedNumberController } from '../../src/messaging/conversations/blocked-contacts';
import { getConversationController } from '../../src/messaging/conversations/controller';
import { createInitialState, createStore, type MivraStore } from '../../src/state/store';
import { stateSurroundings } from '../../src/state/surroundings';
import { getToasts } from '../../src/state/toasts';
import { us } from './conversations';
import { fillPart } from './fill-part';

export function openScreenStore(): MivraStore {
  fillPart(stateSurroundings, { blocked: BlockedNumberController });
  const conversations = getConversationController().getConversations();
  const store = createStore(
    createInitialState(
      us,
      conversations.map(conversation => conversation.getConversationModelProps()),
      [],
    ),
  );
  globalThis.inboxStore = store;
  return store;
}

/** As the user does who presses OK. */
export async function confirm(): Promise<void> {
  const question = globalThis.inboxStore?.getState().modals.confirmModal;
  if (!question) {
    throw new Error('Nothing asks to be confirmed');
  }
  await question.onClickOk?.();
}

export const getToastIds = () => getToasts().map(({ id }) => id);
