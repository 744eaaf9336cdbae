/**
 * Posts that a room has more than once, since their program got no answer and posted them again. They show once, and go with
 * their last copy.
 */
import { log } from '../../core/log';
import { channels } from '../../data/channel';
import { MessageModel } from '../conversations/message';

/** Among so many messages a repeated one is looked for: repeats come within minutes of the first one. */
const MOST_KNOWN_POSTS = 100;
/** No program tries that often. A server can repeat a post without end. */
const MOST_COPIES = 50;

export interface KnownPosts {
  /** By what they were made of. */
  readonly messages: Map<string, MessageModel>;
  /** Those of them of which another copy has come. */
  readonly copied: Set<MessageModel>;
}

export async function loadKnownPosts(conversationId: string): Promise<KnownPosts> {
  const messages = new Map<string, MessageModel>();
  for (const message of await loadLatest(conversationId)) {
    const postedHash = message.get('postedHash');
    if (postedHash) {
      messages.set(postedHash, message);
    }
  }
  return { messages, copied: new Set() };
}

async function loadLatest(conversationId: string): Promise<readonly MessageModel[]> {
  const latest = await channels.getLastMessagesByConversation(conversationId, MOST_KNOWN_POSTS);
  return latest.map(record => new MessageModel(record));
}

/** Whoever deletes the message means its copies, too. */
export function noteCopy({ copied }: KnownPosts, message: MessageModel, serverId: number): void {
  const { copyServerIds = [] } = message.attributes;
  if (copyServerIds.length === MOST_COPIES) {
    return;
  }
  message.set({ copyServerIds: [...copyServerIds, serverId] });
  copied.add(message);
  if (copyServerIds.length + 1 === MOST_COPIES) {
    log.warn('A room repeats a message again and again. No more copies of it are noted');
  }
}

/** Messages that are still to be stored take their copies along. */
export async function saveCopies({ copied }: KnownPosts): Promise<void> {
  if (copied.size > 0) {
    log.info(`A room has ${copied.size} messages more than once`);
    await MessageModel.saveChanges([...copied].filter(({ isStored }) => isStored));
  }
}

/** Gives the messages of which the room has another copy left. */
export async function keepWithCopies(
  deleted: ReadonlySet<number>,
  conversationId: string,
): Promise<ReadonlySet<string>> {
  const kept: MessageModel[] = [];
  for (const message of await loadLatest(conversationId)) {
    const { serverId, copyServerIds = [] } = message.attributes;
    const all = [Number(serverId), ...copyServerIds];
    const [first, ...others] = all.filter(number => !deleted.has(number));
    if (copyServerIds.length > 0 && first && others.length < copyServerIds.length) {
      message.set({ serverId: first, copyServerIds: others });
      kept.push(message);
    }
  }
  await MessageModel.saveChanges(kept);
  return new Set(kept.map(({ id }) => id));
}
