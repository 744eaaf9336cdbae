/** What the utility worker does for the page. Plain functions: they run in any thread. */
import { fromBase64ToArray, fromHexToArray, fromUInt8ArrayToBase64 } from '../encoding';
import { readJson } from '../read-json';
import { sealPayload } from '../sealed-payload';
import { decryptAttachment, sealAttachment } from '../transport-cipher';
import { decryptAttachmentBuffer, encryptAttachmentBuffer } from './file-at-rest';
import { decryptAesGcm, deriveSymmetricKey, encryptForPubkey } from './layer-cipher';
import { deriveOlderNameKey } from './name-key';
import { encryptOnionLayers } from './onion-layers';
import { openMessage } from './open-message';
import { verifyXeddsa } from './xeddsa';

export interface SignedData {
  /** The sender's X25519 key: the account id without its prefix. */
  readonly sender: string;
  readonly base64EncodedSignature: string;
  readonly base64EncodedData: string;
}

/** The data texts whose signature holds. What does not even decode is left out like a wrong signature. */
async function verifyAllSignatures(signed: readonly SignedData[]): Promise<string[]> {
  const verified: string[] = [];
  for (const { sender, base64EncodedSignature, base64EncodedData } of signed) {
    try {
      const data = fromBase64ToArray(base64EncodedData);
      const signature = fromBase64ToArray(base64EncodedSignature);
      if (await verifyXeddsa(fromHexToArray(sender), data, signature)) {
        verified.push(base64EncodedData);
      }
    } catch {
      // One sender's broken record must not cost the others their messages.
    }
  }
  return verified;
}

/**
 * The text that the destination sealed. It travels as base64, alone or as the member `result`. One job for all steps
 * spares a large reply the trips, and the page the time.
 */
async function openOnionReply(replyKey: Uint8Array, reply: Uint8Array): Promise<string> {
  const text = new TextDecoder().decode(reply);
  const base64 = /^\s*{/.test(text) ? String(readJson<{ result?: unknown }>(text).result) : text;
  return new TextDecoder().decode(await decryptAesGcm(replyKey, fromBase64ToArray(base64)));
}

export const jobs = {
  arrayBufferToStringBase64: fromUInt8ArrayToBase64,
  fromBase64ToArrayBuffer: fromBase64ToArray,
  sealPayload,
  openMessage,
  encryptForPubkey,
  encryptOnionLayers,
  openOnionReply,
  DecryptAESGCM: decryptAesGcm,
  deriveSymmetricKey,
  verifyAllSignatures,
  deriveOlderNameKey,
  sealAttachment,
  decryptAttachment,
  encryptAttachmentBufferNode: encryptAttachmentBuffer,
  decryptAttachmentBufferNode: decryptAttachmentBuffer,
};

export type Jobs = typeof jobs;
