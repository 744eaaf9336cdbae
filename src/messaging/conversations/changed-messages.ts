/** Messages that came or changed, on their way to the screens. */
import { messagesChanged } from '../../state/conversations';
import type { MessageModelProps } from '../../state/message-props';
import { createStoreBatch } from './store-batch';

export const changedMessages = createStoreBatch<MessageModelProps>(changed => {
  globalThis.inboxStore?.dispatch(messagesChanged(changed));
});
