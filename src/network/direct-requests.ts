/** What goes straight from this machine to a seed or service node, with no onion path between: the road of all the rest. */
import { type HttpRequest, type HttpResponse, httpClient } from '../shell/http';
import type { Snode } from './snode';

/** The same in every installation, so that they tell nothing of its version, system or language. */
export const REQUEST_HEADERS = { 'User-Agent': 'WhatsApp', 'Accept-Language': 'en-us' };

/** In bytes. Whatever is asked only to learn who answers has a short one. */
export const LONGEST_TEST_REPLY = 100_000;

/** The body of a JSON-RPC call. The order of its members is part of the format. */
export function encodeCall(method: string, params: object): string {
  return JSON.stringify({ jsonrpc: '2.0', id: '0', method, params });
}

/** Nodes sign their own certificates, so any is accepted. */
export async function postToNode(
  { ip, port }: Snode,
  path: string,
  {
    headers,
    ...request
  }: Pick<HttpRequest, 'headers' | 'body' | 'timeoutMs' | 'signal' | 'maxBodyBytes'>,
): Promise<HttpResponse> {
  const response = await httpClient.get()({
    url: `https://${ip}:${port}${path}`,
    method: 'POST',
    headers: { ...headers, ...REQUEST_HEADERS },
    tls: 'any-certificate',
    ...request,
  });
  if (isFromPortal(response)) {
    throw new Error('A web page answers in the place of the node');
  }
  return response;
}

/** In a hotel or a train, a page where the user has to log in first answers whatever we ask. No node sends any. */
function isFromPortal({ status, body }: HttpResponse): boolean {
  const isRedirection = status >= 300 && status < 400;
  const start = new TextDecoder().decode(body.subarray(0, 100)).trimStart();
  return isRedirection || (status < 500 && start.startsWith('<'));
}
