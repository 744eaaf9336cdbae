/**
 * The layers of an onion request: one for the destination, then one around it for every node of the path, the guard's
 * last. Each node learns only where to send the rest.
 */
import { toHex } from '../core/encoding';
import { callUtilsWorker } from '../core/worker/bridge';
import type { OnionPath, Snode } from './snode';
import { pushServerHost } from './surroundings';

/** What a server finds in its layer. */
export interface ServerRequest {
  readonly method: string;
  readonly body: string | { readonly fileUpload: string };
  readonly endpoint: string;
  readonly headers: Readonly<Record<string, string>>;
}

/** How the last relay reaches a server; over https it needs the host only. */
export interface FinalRelayOptions {
  readonly host: string;
  readonly protocol?: 'http';
  readonly port?: number;
}

export type OnionDestination =
  | { readonly kind: 'snode'; readonly snode: Snode; readonly body: string }
  | {
      readonly kind: 'server';
      readonly x25519Key: string;
      readonly relayOptions: FinalRelayOptions;
      readonly request: ServerRequest;
    };

/** The unit of every layer: the ciphertext's length in four little-endian bytes, the ciphertext, a JSON text. */
export function encodeCiphertextPlusJson(ciphertext: Uint8Array, record: object): Uint8Array {
  const json = new TextEncoder().encode(JSON.stringify(record));
  const frame = new Uint8Array(4 + ciphertext.length + json.length);
  new DataView(frame.buffer).setInt32(0, ciphertext.length, true);
  frame.set(ciphertext, 4);
  frame.set(json, 4 + ciphertext.length);
  return frame;
}

/** The body that the guard is sent, and the key that opens the destination's reply. */
export async function buildOnionGuardNodePayload(
  nodePath: OnionPath,
  destination: OnionDestination,
): Promise<{ payload: Uint8Array; replyKey: Uint8Array }> {
  const innermost = await encryptForDestination(destination);
  let layer = innermost;
  let nextHop = hopToDestination(destination);
  for (const node of [...nodePath].reverse()) {
    const plaintext = encodeCiphertextPlusJson(layer.ciphertext, {
      ...nextHop,
      ephemeral_key: toHex(layer.ephemeralKey),
    });
    layer = await callUtilsWorker('encryptForPubkey', node.pubkey_x25519, plaintext);
    nextHop = { destination: node.pubkey_ed25519 };
  }
  return {
    payload: encodeCiphertextPlusJson(layer.ciphertext, {
      ephemeral_key: toHex(layer.ephemeralKey),
    }),
    replyKey: innermost.symmetricKey,
  };
}

function encryptForDestination(destination: OnionDestination) {
  if (destination.kind === 'server') {
    const { method, body, endpoint, headers } = destination.request;
    const plaintext = new TextEncoder().encode(JSON.stringify({ method, body, endpoint, headers }));
    return callUtilsWorker('encryptForPubkey', destination.x25519Key, plaintext);
  }
  const plaintext = encodeCiphertextPlusJson(new TextEncoder().encode(destination.body), {
    headers: {},
  });
  return callUtilsWorker('encryptForPubkey', destination.snode.pubkey_x25519, plaintext);
}

/** The last relay's instruction. The order of its members is part of the format. */
function hopToDestination(destination: OnionDestination): object {
  if (destination.kind === 'snode') {
    return { destination: destination.snode.pubkey_ed25519 };
  }
  const { host, protocol, port } = destination.relayOptions;
  const target = host === pushServerHost.peek() ? '/torvia/v2/zfrpc' : '/torvia/v3/zfrpc';
  return { host, target, method: 'POST', protocol, port };
}
