/**
 * The layers of an onion request: one for the destination, then one around it for every node of the path, the guard's
 * last. Each node learns only where to send the rest.
 */
import { log } from '../core/log';
import { encodeTextPlusJson } from '../core/onion-frame';
import { callUtilsWorker } from '../core/worker/bridge';
import type { LayeredRequest, OnionContent } from '../core/worker/onion-layers';
import { spare } from '../core/worker/transfer';
import type { OnionPath, Snode } from './snode';
import { networkSurroundings } from './surroundings';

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

/** The body that the guard is sent, and the key that opens the destination's reply. */
export function buildOnionGuardNodePayload(
  nodePath: OnionPath,
  destination: OnionDestination,
): Promise<LayeredRequest> {
  const layers = [
    { x25519Key: keyOfDestination(destination), route: hopToDestination(destination) },
    ...nodePath.toReversed().map(node => ({
      x25519Key: node.pubkey_x25519,
      // The guard's layer needs no route: we bring it there ourselves.
      route: node === nodePath[0] ? {} : { destination: node.pubkey_ed25519 },
    })),
  ];
  return callUtilsWorker('encryptOnionLayers', encodeForDestination(destination), layers);
}

function keyOfDestination(destination: OnionDestination): string {
  return destination.kind === 'server' ? destination.x25519Key : destination.snode.pubkey_x25519;
}

function encodeForDestination(destination: OnionDestination): OnionContent {
  if (destination.kind === 'server') {
    const { method, body, endpoint, headers } = destination.request;
    return { method, body, endpoint, headers };
  }
  return spare(encodeTextPlusJson(destination.body, { headers: {} }));
}

/** The last relay's instruction. The order of its members is part of the format. */
function hopToDestination(destination: OnionDestination): object {
  if (destination.kind === 'snode') {
    return { destination: destination.snode.pubkey_ed25519 };
  }
  const { host, protocol, port } = destination.relayOptions;
  const target =
    host === networkSurroundings.peek()?.pushServerHost ? '/torvia/v2/zfrpc' : '/torvia/v3/zfrpc';
  return { host, target, method: 'POST', protocol, port };
}

/** The destination's plaintext. */
export async function openOnionReply(replyKey: Uint8Array, reply: Uint8Array): Promise<string> {
  if (reply.length === 0) {
    log.warn('[path] mivraRpc::processingOnionResponse - Target node return empty ciphertext');
    throw new Error('Target node return empty ciphertext');
  }
  try {
    return await callUtilsWorker('openOnionReply', replyKey, spare(reply));
  } catch (error) {
    log.error('[path] decodeOnionResult failed:', (error as Error).message);
    throw new Error('Ciphertext decode error');
  }
}
