/** Work with large files, and the floor of the same work, to be timed in a page. */
import { fromUInt8ArrayToBase64 } from '../../../src/core/encoding';
import { stageFiles } from '../../../src/messaging/actions/stage-files';
import { downloadAttachment } from '../../../src/messaging/attachments/download';
import {
  type AttachmentWithData,
  processNewAttachment,
  storeNewAttachment,
} from '../../../src/messaging/attachments/new-attachment';
import { scaleForSending } from '../../../src/messaging/attachments/scaling';
import { attachmentsSurroundings } from '../../../src/messaging/attachments/surroundings';
import { uploadToFileServer } from '../../../src/messaging/attachments/upload';
import { sendViaOnionToNonSnode } from '../../../src/network/server-requests';
import { removeStagedAttachmentInConversation } from '../../../src/state/staged-attachments';
import { makers } from './files';

/** Just below the largest size that may be sent. */
const SIZE = 5_999_999;

/** A file goes to the file server, encrypted, and comes back. */
export async function sendAndFetch(): Promise<void> {
  const data = new Uint8Array(SIZE);
  const { key, digest, ...pointer } = await uploadToFileServer({ size: SIZE, data }, true);
  await downloadAttachment({
    ...pointer,
    key: fromUInt8ArrayToBase64(key as Uint8Array),
    digest: fromUInt8ArrayToBase64(digest as Uint8Array),
  });
}

let body: string | undefined;

/** The ciphers alone, and the road alone for a body of the same length that is ready to go. */
export async function encryptAndTransfer(): Promise<void> {
  const { encrypt, decrypt, sign, verify, digest, generateKey } = Object.fromEntries(
    (['encrypt', 'decrypt', 'sign', 'verify', 'digest', 'generateKey'] as const).map(name => [
      name,
      crypto.subtle[name].bind(crypto.subtle),
    ]),
  ) as unknown as SubtleCrypto;
  const aes = { name: 'AES-CBC', iv: new Uint8Array(16) };
  const aesKey = await generateKey({ name: 'AES-CBC', length: 256 }, false, ['encrypt', 'decrypt']);
  const macKey = await generateKey({ name: 'HMAC', hash: 'SHA-256' }, false, ['sign', 'verify']);
  const blob = await encrypt(aes, aesKey, new Uint8Array(SIZE));
  const mac = await sign('HMAC', macKey, blob);
  await digest('SHA-256', blob);

  body ??= JSON.stringify({ file: fromUInt8ArrayToBase64(new Uint8Array(blob)) });
  const { url, publicKey } = attachmentsSurroundings.get().fileServer;
  const files = new URL(`${url}/files`);
  const reply = await sendViaOnionToNonSnode(publicKey, files, { method: 'POST', body });
  await sendViaOnionToNonSnode(publicKey, new URL(`${files}/${reply?.result.result}`), {});

  await verify('HMAC', macKey, mac, blob);
  await digest('SHA-256', blob);
  await decrypt(aes, aesKey, blob);
}

let photo: Promise<Blob> | undefined;

/** Ten photos of 12 megapixels arrive one after the other, and get their small pictures. */
export const receivePhotos = () => storePhotos(file => processNewAttachment(file));

/** The same, had nobody to fear what is in them. */
export const receiveHarmlessPhotos = () =>
  storePhotos(async (file, blob) => storeNewAttachment(file, await scaleForSending(blob)));

async function storePhotos(
  store: (file: AttachmentWithData, photo: Blob) => Promise<unknown>,
): Promise<void> {
  photo ??= makers.photo();
  const blob = await photo;
  const data = new Uint8Array(await blob.arrayBuffer());
  for (let count = 0; count < 10; count += 1) {
    await store({ data, contentType: blob.type }, blob);
  }
}

/** Gives the longest time between two frames while the user adds ten photos of 12 megapixels. */
export async function stagePhotos(conversationKey: string): Promise<number> {
  photo ??= makers.photo();
  const blob = await photo;
  const files = Array.from(
    { length: 10 },
    (_, index) => new File([blob], `${index}.jpg`, { type: blob.type }),
  );
  let longest = 0;
  let last = performance.now();
  let isOver = false;
  requestAnimationFrame(function next(now) {
    longest = Math.max(longest, now - last);
    last = now;
    if (!isOver) {
      requestAnimationFrame(next);
    }
  });
  await stageFiles(conversationKey, files);
  isOver = true;
  for (const { name: filename } of files) {
    globalThis.inboxStore?.dispatch(
      removeStagedAttachmentInConversation({ conversationKey, filename }),
    );
  }
  return longest;
}
