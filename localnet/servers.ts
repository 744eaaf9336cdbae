/**
 * Servers that are reached through the network: they remove the last layer of a request, and seal
 * their answer to whoever sent it.
 */
import http from 'node:http';
import { readBody, send } from './http';
import type { KeyPair } from './keys';
import { peel, readFrame, seal } from './layers';

/** Invented names, for which the last relay knows the way. */
export type ServerHost = 'files.test' | 'rooms.test' | 'push.test';

/** What a client asks of a server, hidden from every relay. */
export interface ServerRequest {
  readonly method: string;
  readonly body: unknown;
  /** Path and query, without the leading slash. */
  readonly endpoint: string;
  readonly headers: Readonly<Record<string, string>>;
}

/** Returns the whole reply record: "status_code" or "status", and what else the client expects. */
export type ServerAnswer = (request: ServerRequest) => object | Promise<object>;

export function createServer(keys: KeyPair, answer: ServerAnswer): http.Server {
  return http.createServer(async (request, response) => {
    try {
      const { plaintext, key } = peel(readFrame(await readBody(request)), keys);
      const reply = await answer(JSON.parse(plaintext.toString()) as ServerRequest);
      const result = seal(key, Buffer.from(JSON.stringify(reply))).toString('base64');
      const body = JSON.stringify({ result });
      send(response, { status: 200, type: 'application/json', body });
    } catch (error) {
      send(response, { status: 400, body: `The request cannot be answered: ${error}` });
    }
  });
}
