/** Accounts that are proven to be some: the user typed their id, or they signed a message to us. */
import { generateClosedGroupPublicKey } from '../../core/closed-group-keys';
import { log } from '../../core/log';
import { channels } from '../../data/channel';
import { Storage } from '../../data/item-store';
import { getSwarmPollingInstance } from '../../network/polling';
import { getConversationController } from '../conversations/controller';
import type { ConversationModel } from '../conversations/conversation';
import { saveMessages } from '../conversations/save-messages';
import { innerRemoveAllClosedGroupEncryptionKeyPairs } from './closed-group-key-pairs';
import { getSender, type ReceivedEnvelope } from './envelope';

const MOVED_AT_ONCE = 500;

/** The private conversation with the account, also where a closed group has its id. */
export async function meetAccount(id: string): Promise<ConversationModel> {
  const conversations = getConversationController();
  const known = await conversations.getOrCreateAndWait(id, 'private');
  if (!known.isClosedGroup()) {
    return known;
  }
  // Somebody has invited us into a "group" under this id, to read what we write to the account.
  log.warn(`${known.idForLogging()} has the id of an account, and ends`);
  await endGroup(known);
  return conversations.getOrCreateAndWait(id, 'private');
}

/** Everybody who writes to us has a conversation, which shows only once it is active. */
export async function meetSender(envelope: ReceivedEnvelope): Promise<ConversationModel> {
  const { senderIdentity, walletAddress } = envelope;
  const sender = await meetAccount(getSender(envelope));
  if (!senderIdentity) {
    vynVerificationConvo(sender, envelope);
  }
  if (walletAddress && walletAddress !== sender.get('walletAddress')) {
    sender
      .setwalletAddress(walletAddress)
      .catch(error => log.warn(`The wallet address of ${sender.id} is not saved:`, error));
  }
  return sender;
}

/** Whether we hold a name this device alone knows: on our others it may not be linked. */
function vynVerificationConvo(sender: ConversationModel, { isVynHolder }: ReceivedEnvelope): void {
  const isHolder = sender.isMe() ? Boolean(Storage.get('ourVynName')) : isVynHolder;
  if (isHolder !== sender.vynHolder()) {
    sender
      .setIsVynHolder(isHolder)
      .catch(error => log.warn(`The name holder mark of ${sender.id} is not saved:`, error));
  }
}

/** What was said there stays, under an id that is nobody's. */
async function endGroup(group: ConversationModel): Promise<void> {
  const conversations = getConversationController();
  getSwarmPollingInstance().removePubkey(group.id);
  await innerRemoveAllClosedGroupEncryptionKeyPairs(group.id);
  group.set({ isKickedFromGroup: true });
  await group.commit();
  const id = await generateClosedGroupPublicKey();
  const archive = await conversations.getOrCreateAndWait(id, 'group');
  // A picture can only be the account's. It comes anew with what the account writes.
  archive.set({ ...group.attributes, id, avatar: null, profileAvatar: null });
  await archive.commit();
  for (let messages = await read(group.id); messages.length > 0; messages = await read(group.id)) {
    await saveMessages(messages.map(message => ({ ...message, conversationId: id })));
  }
  await conversations.deleteContact(group.id);
}

const read = (id: string) => channels.getLastMessagesByConversation(id, MOVED_AT_ONCE);
