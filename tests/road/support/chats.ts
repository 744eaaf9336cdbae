/** Puts a chat into the database that nobody had to write. */
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { saveMessages } from '../../../src/messaging/conversations/save-messages';

/** The messages "m0", "m1" ... by a contact we know, a good hour apart. */
export async function fill(
  contactId: string,
  count: number,
  { from = 0, firstUnread = Number.POSITIVE_INFINITY } = {},
): Promise<void> {
  const contact = await getConversationController().getOrCreateAndWait(contactId, 'private');
  contact.set({ active_at: Date.now(), isApproved: true, didApproveMe: true });
  await contact.commit();
  await saveMessages(
    Array.from({ length: count }, (_, index) => {
      const number = from + index;
      const time = 1_700_000_000_000 + number * 4_000_000;
      return {
        id: `m${number}`,
        conversationId: contactId,
        type: 'incoming',
        source: contactId,
        sent_at: time,
        received_at: time,
        unread: number < firstUnread ? 0 : 1,
        body: `Message ${number}. ${'Some words. '.repeat((number * 7) % 30)}`,
      };
    }),
  );
}
