/** Requests to room, file and push servers: none of them is contacted directly, each request is an onion request. */
import { fromUInt8ArrayToBase64, toHex } from '../core/encoding';
import { log } from '../core/log';
import { logFailedAttempt, retry } from '../core/retry';
import type { FinalRelayOptions, OnionDestination, ServerRequest } from './onion-layers';
import { type OnionReply, sendOnionRequestHandlingSnodeEject } from './onion-requests';
import { getOnionPath } from './paths';
import { readJson } from './read-json';
import type { OnionPath, Snode } from './snode';

export interface ServerFetchOptions {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | FormData;
}

export interface NonSnodeResponse {
  /** The server's own status stands here, in `status_code` or `status`. */
  readonly result: OnionReply;
  readonly txtResponse: string | undefined;
  readonly response: unknown;
}

/**
 * Completes with nothing when the request failed; a server's refusal is no failure. Unless told otherwise it is repeated,
 * also when the server may have got it.
 */
export async function sendViaOnionToNonSnode(
  destinationX25519Key: string | Uint8Array,
  url: URL,
  fetchOptions: ServerFetchOptions,
  { noJson = false, isOnce = false }: { noJson?: boolean; isOnce?: boolean } = {},
  abortHandle?: AbortSignal,
): Promise<NonSnodeResponse | undefined> {
  const x25519Key =
    typeof destinationX25519Key === 'string' ? destinationX25519Key : toHex(destinationX25519Key);
  if (!x25519Key) {
    log.error('sendViaOnion - called without a server public key or not a string key');
  }
  try {
    const destination: OnionDestination = {
      kind: 'server',
      x25519Key,
      relayOptions: buildRelayOptions(url),
      request: await buildServerRequest(url, fetchOptions),
    };
    let failedRelay: Snode | undefined;
    const attempt = async () => {
      const nodePath = await getOnionPathForSending(failedRelay);
      if (!nodePath) {
        failedRelay = undefined;
        throw new Error('getOnionPathForSending is emtpy');
      }
      try {
        return await sendOnionRequestHandlingSnodeEject({ nodePath, destination, abortHandle });
      } catch (error) {
        // The last relay may be the only one that cannot reach the server, or say so falsely. Another one has the last word.
        const isLastWord = failedRelay !== undefined || abortHandle?.aborted;
        failedRelay = nodePath.at(-1);
        throw isLastWord ? error : new Error((error as Error).message, { cause: error });
      }
    };
    const result = await retry(attempt, {
      retries: isOnce ? 0 : 2,
      minTimeoutMs: 500,
      onFailedAttempt: logFailedAttempt('sendViaOnionToNonSnodeRetryable'),
    });
    return { result, ...readBody(result.body, noJson) };
  } catch (error) {
    log.warn(`sendViaOnionToNonSnodeRetryable failed ${(error as Error).message}`);
    return undefined;
  }
}

async function getOnionPathForSending(toExclude?: Snode): Promise<OnionPath | undefined> {
  try {
    return await getOnionPath({ toExclude });
  } catch (error) {
    const { code, message } = error as { code?: string; message: string };
    log.error(`sendViaOnion - getOnionPath Error ${code} ${message}`);
    log.error('sendViaOnion - failing, no path available');
    return undefined;
  }
}

export async function buildServerRequest(
  url: URL,
  { method = 'GET', headers = {}, body = '' }: ServerFetchOptions,
): Promise<ServerRequest> {
  const endpoint = endpointRequiresDecoding(`${url.pathname.slice(1)}${url.search}`);
  if (typeof body === 'string') {
    return { method, body, endpoint, headers };
  }
  const form = new Response(body);
  const formHeaders = Object.fromEntries(form.headers);
  const fileUpload = fromUInt8ArrayToBase64(new Uint8Array(await form.arrayBuffer()));
  return { method, body: { fileUpload }, endpoint, headers: { ...headers, ...formHeaders } };
}

/** Servers match the emoji of a reaction itself, not its escapes. */
function endpointRequiresDecoding(endpoint: string): string {
  return endpoint.includes('/reaction') ? decodeURIComponent(endpoint) : endpoint;
}

export function buildRelayOptions(url: URL): FinalRelayOptions {
  return url.protocol === 'http:'
    ? { host: url.hostname, protocol: 'http', port: Number(url.port || 80) }
    : { host: url.hostname };
}

function readBody(body: unknown, noJson: boolean): Omit<NonSnodeResponse, 'result'> {
  if (noJson) {
    return { txtResponse: body as string | undefined, response: body };
  }
  const response = typeof body === 'string' ? parseOrKeep(body) : body;
  return {
    txtResponse: typeof body === 'string' && body !== '' ? body : JSON.stringify(response),
    response,
  };
}

function parseOrKeep(text: string): unknown {
  try {
    return readJson(text);
  } catch {
    log.error("sendViaOnion Can't decode JSON body", text.length, 'characters');
    return text;
  }
}
