/** Messages on their way into the database. Those that disappear set the alarm anew. */
import { channels } from '../../data/channel';
import { _cleanData } from '../../data/clean-data';
import type { MessageAttributes } from '../../data/message-record';
import { updateExpiringMessagesCheck } from './disappearing-messages';

export async function saveMessage(message: MessageAttributes): Promise<string> {
  const id = await channels.saveMessage(_cleanData(message));
  updateExpiringMessagesCheck();
  return id;
}

export async function saveMessages(messages: MessageAttributes[]): Promise<void> {
  await channels.saveMessages(messages.map(_cleanData));
  // Messages that were read together have begun their countdowns.
  updateExpiringMessagesCheck();
}
