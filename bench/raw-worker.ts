/** The floor of our cryptography: a worker program of the bare calls to libsodium and WebCrypto that the work needs. */
import sodium from 'libsodium-wrappers-sumo';

export interface RawSealJob {
  /** Of what is signed and of what is sealed. */
  readonly lengths: readonly [number, number];
  readonly senderKey: Uint8Array;
  readonly recipientKey: Uint8Array;
}

/** The layers of an onion request, each around the one before. */
export interface RawLayersJob {
  readonly recipientKeys: readonly Uint8Array[];
  readonly size: number;
}

const NO_SALT = new Uint8Array(32);
const plaintexts = new Map<number, ArrayBuffer>();

self.addEventListener('message', async ({ data }: MessageEvent<RawSealJob | RawLayersJob>) => {
  await sodium.ready;
  if ('senderKey' in data) {
    seal(data);
  } else {
    await encryptLayers(data);
  }
  self.postMessage('done', { transfer: [] });
});

function seal({ lengths: [signed, sealed], senderKey, recipientKey }: RawSealJob): void {
  sodium.crypto_sign_detached(new Uint8Array(signed), senderKey);
  sodium.crypto_box_seal(new Uint8Array(sealed), recipientKey);
}

async function encryptLayers({ recipientKeys, size }: RawLayersJob): Promise<void> {
  let text = plaintexts.get(size) ?? new Uint8Array(size).fill(120).buffer;
  plaintexts.set(size, text);
  for (const recipientKey of recipientKeys) {
    text = await encryptLayer(recipientKey, text);
  }
}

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
