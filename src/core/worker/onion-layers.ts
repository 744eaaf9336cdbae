/**
 * All layers of an onion request in one job. With a job for each, a large request would spend more time on its way to
 * the worker and back than on its encryption.
 */
import { fromHexToArray, toHex } from '../encoding';
import { FRAME_HEADER_LENGTH, writeFrame } from '../onion-frame';
import {
  deriveLayerKeys,
  drawLayerSecrets,
  encryptAesGcm,
  importAesKey,
  LAYER_OVERHEAD,
  type LayerSecrets,
} from './layer-cipher';

export interface OnionLayer {
  /** Of the one who takes the layer off. */
  readonly x25519Key: string;
  /** Stands beside the layer, for the one who passes it on. */
  readonly route: object;
}

export interface LayeredRequest {
  /** The outermost layer in its frame. */
  readonly payload: Uint8Array;
  /** Opens the reply to the innermost layer. */
  readonly replyKey: Uint8Array;
}

/** What stands in the innermost layer: bytes, or a record that becomes JSON here, since a large one takes its time. */
export type OnionContent = Uint8Array | object;

/** The layers come from the innermost to the outermost. */
export function encryptOnionLayers(
  content: OnionContent,
  layers: readonly OnionLayer[],
): Promise<LayeredRequest> {
  return wrapInLayers(content, layers, layers.map(drawLayerSecrets));
}

export async function wrapInLayers(
  content: OnionContent,
  layers: readonly OnionLayer[],
  secrets: readonly LayerSecrets[],
): Promise<LayeredRequest> {
  const plaintext =
    content instanceof Uint8Array ? content : new TextEncoder().encode(JSON.stringify(content));
  const prepared = await Promise.all(
    layers.map(({ x25519Key, route }, index) =>
      prepareLayer(x25519Key, route, secrets[index] as LayerSecrets),
    ),
  );
  const payload = new Uint8Array(
    prepared.reduce(
      (length, { json }) => length + LAYER_OVERHEAD + FRAME_HEADER_LENGTH + json.length,
      plaintext.length,
    ),
  );
  // Each frame is written over the one that it holds encrypted: fresh memory would cost more than the copy.
  let frame = plaintext;
  for (const { key, nonce, json } of prepared) {
    frame = writeFrame(payload, [nonce, await encryptAesGcm(key, nonce, frame)], json);
  }
  return { payload, replyKey: prepared[0]?.symmetricKey as Uint8Array };
}

async function prepareLayer(
  x25519Key: string,
  route: object,
  { ephemeralPrivateKey, nonce }: LayerSecrets,
) {
  const { symmetricKey, ephemeralKey } = await deriveLayerKeys(
    fromHexToArray(x25519Key),
    ephemeralPrivateKey,
  );
  const json = { ...route, ephemeral_key: toHex(ephemeralKey) };
  return {
    nonce,
    symmetricKey,
    key: await importAesKey(symmetricKey, 'encrypt'),
    json: new TextEncoder().encode(JSON.stringify(json)),
  };
}
