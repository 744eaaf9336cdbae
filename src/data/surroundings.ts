/** What the data interface calls outside its own room. The main window's start script fills these hooks. */
import { createHook } from '../core/hook';
import type { StoredConversation } from './conversation-record';
import type { MessageAttributes } from './message-record';

/**
 * What records are wrapped into. The room that owns the models names its classes here:
 *
 *     declare module '../data/surroundings' {
 *       interface ModelTypes {
 *         message: MessageModel;
 *         messages: MessageCollection;
 *         conversation: ConversationModel;
 *         conversations: ConversationCollection;
 *       }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: it is open for others to add to
export interface ModelTypes {}

type ModelOf<Name extends string, Unnamed> =
  ModelTypes extends Record<Name, infer Model> ? Model : Unnamed;

export type StoredMessageModel = ModelOf<'message', MessageAttributes>;
export type StoredMessages = ModelOf<'messages', LoadedMessage[]>;
export type StoredConversationModel = ModelOf<'conversation', StoredConversation>;
export type StoredConversations = ModelOf<'conversations', StoredConversation[]>;

/** A message record on its way into a model. */
export interface LoadedMessage extends MessageAttributes {
  /** The new model leaves its countdown alone. */
  skipTimerInit?: boolean;
}

export interface RecordHandlers {
  readonly wrapMessage: (record: LoadedMessage) => StoredMessageModel;
  readonly wrapMessages: (records: LoadedMessage[]) => StoredMessages;
  readonly wrapConversation: (record: StoredConversation) => StoredConversationModel;
  readonly wrapConversations: (records: StoredConversation[]) => StoredConversations;
  /** Deletes the attachment files of a message that was deleted. */
  readonly cleanUpMessage: (record: MessageAttributes) => Promise<void>;
  /** Deletes the avatar files of a conversation that was deleted. */
  readonly cleanUpConversation: (record: StoredConversation) => Promise<void>;
}

export const recordHandlers = createHook<RecordHandlers>('models of stored records');

// Before the models take over, callers get the records themselves.
recordHandlers.fill({
  wrapMessage: record => record,
  wrapMessages: records => records,
  wrapConversation: record => record,
  wrapConversations: records => records,
  cleanUpMessage: async () => {},
  cleanUpConversation: async () => {},
});

/** Sets the alarm for the next disappearing message anew. */
export const updateExpiringMessagesCheck = createHook<() => void>('disappearing messages');
