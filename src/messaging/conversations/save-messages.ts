/** Messages on their way into the database. Those that disappear set the alarm anew. */
import { channels } from '../../data/channel';
import { _cleanData } from '../../data/clean-data';
import type { MessageAttributes, MessageChanges } from '../../data/message-record';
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

/** Saves what changed and nothing else: others may know more of the rest. An undefined value removes its field. */
export async function changeMessages(
  changes: readonly ({ readonly id: string } & Partial<MessageAttributes>)[],
): Promise<(MessageAttributes | null)[]> {
  const stored = await channels.changeMessages(changes.map(withNulls));
  updateExpiringMessagesCheck();
  return stored;
}

/** On its way to the database an undefined value would get lost. */
function withNulls(changes: Partial<MessageAttributes>): MessageChanges {
  const fields = Object.entries(_cleanData({ ...changes }));
  return Object.fromEntries(fields.map(([name, value]) => [name, value ?? null])) as MessageChanges;
}
