/** The messages that were accepted for sending and are not finished yet, as they outlive a restart. */
import { log } from '../core/log';
import type { OstrelService } from '../core/schema';
import { createOrUpdateItem, getItemById } from './items';

const PENDING_MESSAGES_ITEM_ID = 'pendingMessages';

/** An outgoing message that has its destination. The order of the fields is that of the stored form. */
export interface RawMessage {
  readonly identifier: string;
  /** The encoded `Content`, neither padded nor encrypted. */
  readonly plainTextBuffer: Uint8Array;
  /** The id of an account or closed group. */
  readonly device: string;
  /** Milliseconds that the swarm keeps it. */
  readonly ttl: number;
  readonly encryption: OstrelService.Envelope.Type;
}

type StoredMessage = Omit<RawMessage, 'plainTextBuffer'> & { readonly plainTextBuffer: number[] };

/** A value that cannot be read must not stop all sending: it is kept under another id, and the list starts anew. */
export async function getPendingMessages(): Promise<RawMessage[]> {
  const value = (await getItemById(PENDING_MESSAGES_ITEM_ID))?.value;
  if (!value) {
    return [];
  }
  try {
    return (JSON.parse(value as string) as StoredMessage[]).map(message => ({
      ...message,
      plainTextBuffer: Uint8Array.from(message.plainTextBuffer),
    }));
  } catch {
    // The error would quote the messages.
    const id = `${PENDING_MESSAGES_ITEM_ID}-unreadable-${Date.now()}`;
    log.error(`The pending messages cannot be read; they are kept in the item ${id}`);
    await createOrUpdateItem({ id, value });
    await savePendingMessages([]);
    return [];
  }
}

export async function savePendingMessages(messages: readonly RawMessage[]): Promise<void> {
  const stored = messages.map(
    ({ identifier, plainTextBuffer, device, ttl, encryption }): StoredMessage => ({
      identifier,
      plainTextBuffer: [...plainTextBuffer],
      device,
      ttl,
      encryption,
    }),
  );
  await createOrUpdateItem({ id: PENDING_MESSAGES_ITEM_ID, value: JSON.stringify(stored) });
}
