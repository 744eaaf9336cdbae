/** JSON-RPC calls to storage nodes: over onion paths, or straight to the node when these are switched off. */
import { DURATION } from '../core/constants';
import { HTTPError, NotFoundError } from '../core/errors';
import { log } from '../core/log';
import { pageGlobals } from '../core/page-globals';
import { getStoragePubKey } from '../core/pubkey';
import { AbortRetryError } from '../core/retry';
import type { HttpRequest } from '../shell/http';
import { encodeCall, postToNode } from './direct-requests';
import { ERROR_421_HANDLED_RETRY_REQUEST } from './failures';
import { mivraOnionFetch } from './onion-requests';
import type { Snode } from './snode';
import { showIsOnline } from './status-view';

/** A node may take a question and never answer. On a slow line, one request may take nearly as long. */
export const NODE_PATIENCE_MS = 30 * DURATION.SECONDS;

/** The calls judge the status and read the body, the text of the node's own JSON reply. */
export interface SnodeReply {
  readonly status?: number;
  readonly body?: unknown;
}

export async function snodeRpc({
  method,
  params,
  targetNode,
  associatedWith,
  timeout = 10_000,
  abortHandle,
  mayLeave,
}: {
  method: string;
  /** A member `pubKey` is sent in the form that nodes know; `pubkey` goes as it is. */
  params: object;
  targetNode: Snode;
  /** The account or group whose swarm the node serves. */
  associatedWith?: string;
  /** Bounds a direct request; an onion request has limits of its own. */
  timeout?: number;
  /** For whoever stops waiting: the nodes that keep silent would go on to cost their paths. */
  abortHandle?: AbortSignal;
  /** Of an onion request: asked right before it leaves. */
  mayLeave?: () => Promise<boolean>;
}): Promise<SnodeReply> {
  const body = encodeCall(
    method,
    'pubKey' in params ? { ...params, pubKey: getStoragePubKey(String(params.pubKey)) } : params,
  );
  try {
    return pageGlobals.mivraFeatureFlags?.useOnionRequests === false
      ? await fetchDirectly(targetNode, { body, timeoutMs: timeout, signal: abortHandle })
      : await mivraOnionFetch({ targetNode, associatedWith, body, abortHandle, mayLeave });
  } catch (error) {
    const { code, message } = error as { code?: string; message: string };
    if (code === 'ENOTFOUND') {
      throw new NotFoundError('Failed to resolve address', error);
    }
    if (message === ERROR_421_HANDLED_RETRY_REQUEST) {
      // The caller's own loop must stop too and choose another node.
      throw new AbortRetryError(message);
    }
    throw error;
  }
}

async function fetchDirectly(
  targetNode: Snode,
  request: Pick<HttpRequest, 'body' | 'timeoutMs' | 'signal'>,
): Promise<SnodeReply> {
  const path = '/storage_rpc/v1';
  log.warn(`insecureNodeFetch => mivraFetch of https://${targetNode.ip}:${targetNode.port}${path}`);
  const response = await postToNode(targetNode, path, request);
  showIsOnline(true);
  if (response.status < 200 || response.status > 299) {
    throw new HTTPError('torvia_rpc error', response);
  }
  return { status: response.status, body: new TextDecoder().decode(response.body) };
}
