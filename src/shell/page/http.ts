/** Requests to the outside for pages, which may reach nothing but their own origin themselves. */
import type { HttpClient, HttpRequest, HttpStreamOpener } from '../http';
import { request, send } from './connection';

export const pageHttpClient: HttpClient = async ({ signal, ...rest }) => {
  const { reply, release } = begin(signal, abortId => request('http', rest, abortId));
  return reply.finally(release);
};

export const openPageHttpStream: HttpStreamOpener = async ({ signal, ...rest }) => {
  const { abortId, reply, abort, release } = begin(signal, id =>
    request('openHttpStream', rest, id),
  );
  const close = () => {
    release();
    abort();
  };
  async function* read() {
    try {
      for (;;) {
        const piece = await request('readHttpStream', abortId);
        if (!piece) {
          return;
        }
        yield piece;
      }
    } finally {
      close();
    }
  }
  try {
    return { ...(await reply), body: read(), close };
  } catch (error) {
    release();
    throw error;
  }
};

let lastAbortId = 0;

/** Sends a request that its signal aborts until it is released. */
function begin<Reply>(signal: HttpRequest['signal'], ask: (abortId: number) => Promise<Reply>) {
  lastAbortId += 1;
  const abortId = lastAbortId;
  const abort = () => send('abortHttp', abortId);
  const reply = ask(abortId);
  if (signal?.aborted) {
    abort();
  }
  signal?.addEventListener('abort', abort);
  return { abortId, reply, abort, release: () => signal?.removeEventListener('abort', abort) };
}
