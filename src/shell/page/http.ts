/** Requests to the outside for pages, which may reach nothing but their own origin themselves. */
import type { HttpClient } from '../http';
import { request, send } from './connection';

let lastAbortId = 0;

export const pageHttpClient: HttpClient = async ({ signal, ...rest }) => {
  lastAbortId += 1;
  const abortId = lastAbortId;
  const abort = () => send('abortHttp', abortId);
  const reply = request('http', rest, abortId);
  if (signal?.aborted) {
    abort();
  }
  signal?.addEventListener('abort', abort);
  try {
    return await reply;
  } finally {
    signal?.removeEventListener('abort', abort);
  }
};
