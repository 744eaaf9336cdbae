/**
 * The floor of an onion request: a worker program of the bare calls to libsodium and WebCrypto that its layers need,
 * each layer around the one before.
 */
import sodium from 'libsodium-wrappers-sumo';

export interface RawLayersJob {
  readonly recipientKeys: readonly Uint8Array[];
  readonly size: number;
}

const NO_SALT = new Uint8Array(32);
const plaintexts = new Map<number, ArrayBuffer>();

self.addEventListener('message', async ({ data }: MessageEvent<RawLayersJob>) => {
  await sodium.ready;
  let text = plaintexts.get(data.size) ?? new Uint8Array(data.size).fill(120).buffer;
  plaintexts.set(data.size, text);
  for (const recipientKey of data.recipientKeys) {
    text = await encryptLayer(recipientKey, text);
  }
  self.postMessage('done', { transfer: [] });
});

async function encryptLayer(recipientKey: Uint8Array, text: ArrayBuffer): Promise<ArrayBuffer> {
  const privateKey = crypto.getRandomValues(new Uint8Array(32));
  const publicKey = sodium.crypto_scalarmult_base(privateKey);
  const secret = sodium.crypto_scalarmult(privateKey, recipientKey);
  const extracted = sodium.crypto_auth_hmacsha256(secret, NO_SALT);
  const expanded = sodium.crypto_auth_hmacsha256(publicKey, extracted) as Uint8Array<ArrayBuffer>;
  const key = await crypto.subtle.importKey('raw', expanded, 'AES-GCM', false, ['encrypt']);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  return crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, text);
}
