/** The key under which attachment files lie encrypted on this device. */
import { toHex } from '../core/encoding';
import { getSodiumRenderer } from '../core/sodium';
import { Storage } from './item-store';
import { getItemById } from './items';

export const ATTACHMENT_KEY_ITEM_ID = 'local_attachment_encrypted_key';
const KEY_LENGTH = 32;

export async function generateAttachmentKeyIfEmpty(): Promise<void> {
  if (await getItemById(ATTACHMENT_KEY_ITEM_ID)) {
    return;
  }
  const sodium = await getSodiumRenderer();
  await Storage.put(ATTACHMENT_KEY_ITEM_ID, toHex(sodium.randombytes_buf(KEY_LENGTH)));
}
