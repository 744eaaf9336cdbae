/** Messages on their way out of the database, their files with them. */
import { channels } from '../../data/channel';
import { deleteExternalMessageFiles } from '../attachments/stored-files';

/** Bounds the memory and the size of one job while a long conversation is emptied. */
const REMOVE_BATCH_SIZE = 500;

export async function removeMessage(id: string): Promise<void> {
  const message = await channels.getMessageById(id);
  if (message) {
    await channels.removeMessage(id);
    await deleteExternalMessageFiles(message);
  }
}

/** Leaves the conversation itself. */
export async function removeAllMessagesInConversation(conversationId: string): Promise<void> {
  while (true) {
    const messages = await channels.getLastMessagesByConversation(
      conversationId,
      REMOVE_BATCH_SIZE,
    );
    if (messages.length === 0) {
      return;
    }
    await Promise.all(messages.map(deleteExternalMessageFiles));
    await channels.removeMessage(messages.map(({ id }) => id));
  }
}
