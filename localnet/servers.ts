/**
 * Servers that are reached through the network: they remove the last layer of a request, and seal
 * their answer to whoever sent it.
 */
import type { Answer } from './http';
import type { KeyPair } from './keys';
import { type Frame, peel, seal } from './layers';
import type { RequestLog } from './log';
import type { Faults, Peer } from './nodes';
import { Refusal } from './params';

/** Invented names, for which the last relay knows the way. `rooms2.test` is a second room server. */
export type ServerHost = 'files.test' | 'rooms.test' | 'rooms2.test' | 'push.test';

/** What a client asks of a server, hidden from every relay. */
export interface ServerRequest {
  readonly method: string;
  readonly body: unknown;
  /** Path and query, without the leading slash. */
  readonly endpoint: string;
  readonly headers: Readonly<Record<string, string>>;
}

/** Returns the whole reply record: "status_code" or "status", and what else the client expects. */
export type ServerAnswer = (request: ServerRequest, faults: Faults) => object | Promise<object>;

export interface Server extends Peer {
  readonly name: ServerHost;
  readonly keys: KeyPair;
  answer: ServerAnswer;
}

export async function answerServerRequest(
  log: RequestLog,
  server: Server,
  target: string,
  frame: Frame,
): Promise<Answer> {
  try {
    if (target !== targetOf(server.name)) {
      throw new Error(`${server.name} does not listen at ${target}`);
    }
    const { plaintext, key } = peel(frame, server.keys);
    const request = JSON.parse(plaintext.toString()) as ServerRequest;
    const reply = await replyOf(server, request);
    const [path = ''] = request.endpoint.split('?');
    log.add({
      node: server.name,
      method: `${request.method.toUpperCase()} ${path}`,
      ...outcomeOf(reply),
    });
    const result = seal(key, Buffer.from(JSON.stringify(reply))).toString('base64');
    return { status: 200, type: 'application/json', body: JSON.stringify({ result }) };
  } catch (error) {
    const reason = `The request cannot be answered: ${error}`;
    log.add({ node: server.name, method: 'unread', status: 400, reason });
    return { status: 400, body: reason };
  }
}

/** Only the push server still listens at the older path. */
function targetOf(host: ServerHost): string {
  return host === 'push.test' ? '/torvia/v2/zfrpc' : '/torvia/v3/zfrpc';
}

async function replyOf({ faults, answer }: Server, request: ServerRequest): Promise<unknown> {
  if ('serverReply' in faults) {
    return faults.serverReply;
  }
  try {
    return await answer(request, faults);
  } catch (error) {
    if (error instanceof Refusal) {
      // Clients look for either name, depending on the server.
      return { status: error.status, status_code: error.status, error: error.message };
    }
    throw error;
  }
}

function outcomeOf(reply: unknown): { status: number; reason?: string } {
  const { status, status_code, error } = { ...(reply as Record<string, unknown>) };
  return {
    status: Number(status_code ?? status ?? 0),
    ...(error !== undefined && { reason: `${error}` }),
  };
}
