/** Sends the requests of pages to the outside, and holds the replies that a page reads piece by piece. */
import { nodeHttpClient, openNodeHttpStream } from './http-client';
import type { MessageHandlers } from './shell';

/** Ends what a page has left behind, as one that crashed. */
const STREAM_LIFE_MS = 5 * 60 * 1000;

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

  messages.onRequest('http', (_window, request, abortId) =>
    nodeHttpClient({ ...request, signal: register(abortId) }).finally(() => forget(abortId)),
  );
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
    return piece && !piece.done ? piece.value : null;
  });
  messages.onSend('abortHttp', (_window, abortId) => {
    requests.get(abortId)?.abort();
    forget(abortId);
  });
}
