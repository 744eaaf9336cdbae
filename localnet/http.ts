/** The little HTTP that seeds, nodes and servers share. */
import http from 'node:http';
import https from 'node:https';
import { pipeline } from 'node:stream';
import v8 from 'node:v8';
import vm from 'node:vm';

export interface Answer {
  readonly status: number;
  /** The reason phrase; the usual one of the status when absent. */
  readonly reason?: string;
  readonly type?: string;
  readonly body: string | Buffer;
}

/** Requests of 15 MB must pass, and so must their replies, which base64 makes longer. */
const MOST_BYTES = 32 * 1024 * 1024;
const BIG_BODY = 4 * 1024 * 1024;
const PIECE_LENGTH = 64 * 1024;

v8.setFlagsFromString('--expose-gc');
const collectGarbage: () => void = vm.runInNewContext('gc');

/** Fails when the sender breaks off or never stops. */
export async function readBody(message: http.IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of message as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MOST_BYTES) {
      throw new Error(`a body of more than ${MOST_BYTES} bytes`);
    }
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export function send(response: http.ServerResponse, answer: Answer): void {
  const body = typeof answer.body === 'string' ? Buffer.from(answer.body) : answer.body;
  const headers = {
    'Content-Length': body.length,
    ...(answer.type && { 'Content-Type': answer.type }),
  };
  const reason = answer.reason ?? http.STATUS_CODES[answer.status] ?? 'Unknown';
  response.writeHead(answer.status, reason, headers);
  const asked = Number(response.req.headers['content-length'] ?? 0);
  pipeline(piecesOf(body), response, () => {
    // V8 lets 64 MB of buffers gather before it frees them: as much as the whole network takes.
    if (Math.max(asked, body.length) > BIG_BODY) {
      setImmediate(collectGarbage);
    }
  });
}

/** Written at once, 15 MB would stay with the TLS connection for as long as that is kept alive. */
function* piecesOf(body: Buffer): Generator<Buffer> {
  for (let start = 0; start < body.length; start += PIECE_LENGTH) {
    yield body.subarray(start, start + PIECE_LENGTH);
  }
}

export function post(
  url: URL,
  body: Buffer,
  options: { headers: http.OutgoingHttpHeaders; signal: AbortSignal },
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const { request } = url.protocol === 'https:' ? https : http;
    const headers = { ...options.headers, 'Content-Length': body.length };
    const outgoing = request(url, { ...options, method: 'POST', headers }, response => {
      readBody(response).then(
        answer =>
          resolve({
            status: response.statusCode ?? 0,
            reason: response.statusMessage,
            type: response.headers['content-type'],
            body: answer,
          }),
        reject,
      );
    });
    outgoing.on('error', reject);
    outgoing.end(body);
  });
}
