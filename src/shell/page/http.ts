/** Requests to the outside for pages, which may reach nothing but their own origin themselves. */
import type { HttpClient, HttpRequest, HttpStreamOpener } from '../http';
import { request, send } from './connection';

export const pageHttpClient: HttpClient = async ({ signal, ...rest }) => {
  const { abortId, reply, release } = begin(signal, id => request('http', rest, id));
  try {
    const { body, ...head } = await reply;
    if (typeof body !== 'number') {
      return { ...head, body };
    }
    const whole = new Uint8Array(body);
    let end = 0;
    for await (const piece of readPieces(abortId)) {
      whole.set(piece, end);
      end += piece.length;
    }
    // The pieces end there, too.
    signal?.throwIfAborted();
    return { ...head, body: whole };
  } finally {
    release();
  }
};

async function* readPieces(abortId: number): AsyncGenerator<Uint8Array> {
  for (;;) {
    const piece = await request('readHttpStream', abortId);
    if (!piece) {
      return;
    }
    yield piece;
  }
}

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
      yield* readPieces(abortId);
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
