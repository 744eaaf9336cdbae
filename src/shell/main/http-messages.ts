/** Sends the requests of pages to the outside, and holds the replies that a page reads piece by piece. */
import { DURATION } from '../../core/constants';
import { nodeHttpClient, openNodeHttpStream } from './http-client';
import type { MessageHandlers } from './shell';

/** Ends what a page has left behind, as one that crashed. */
const STREAM_LIFE_MS = 5 * DURATION.MINUTES;

/** A window stands still while it takes in a message: for seconds, if that were as long as a reply may be. */
const LONGEST_PIECE = 256 * 1024;

async function* piecesOf(body: Uint8Array): AsyncGenerator<Uint8Array> {
  for (let start = 0; start < body.length; start += LONGEST_PIECE) {
    yield body.subarray(start, start + LONGEST_PIECE);
  }
}

export function answerHttpMessages(messages: MessageHandlers): void {
  const requests = new Map<number, AbortController>();
  const bodies = new Map<number, AsyncIterator<Uint8Array>>();

  function register(abortId: number): AbortSignal {
    const controller = new AbortController();
    requests.set(abortId, controller);
    return controller.signal;
  }
  function forget(abortId: number): void {
    requests.delete(abortId);
    bodies.delete(abortId);
  }

  messages.onRequest('http', async (_window, request, abortId) => {
    const { body, ...head } = await nodeHttpClient({
      ...request,
      signal: register(abortId),
    }).finally(() => forget(abortId));
    if (body.length <= LONGEST_PIECE) {
      return { ...head, body };
    }
    bodies.set(abortId, piecesOf(body));
    return { ...head, body: body.length };
  });
  messages.onRequest('openHttpStream', async (_window, request, abortId) => {
    try {
      const signal = register(abortId);
      const stream = await openNodeHttpStream({ timeoutMs: STREAM_LIFE_MS, ...request, signal });
      const { body, close: _close, ...head } = stream;
      bodies.set(abortId, body[Symbol.asyncIterator]());
      return head;
    } catch (error) {
      forget(abortId);
      throw error;
    }
  });
  messages.onRequest('readHttpStream', async (_window, abortId) => {
    const piece = await bodies.get(abortId)?.next();
    if (piece?.done) {
      forget(abortId);
    }
    return piece && !piece.done ? piece.value : null;
  });
  messages.onSend('abortHttp', (_window, abortId) => {
    requests.get(abortId)?.abort();
    forget(abortId);
  });
}
