/** The little HTTP that seeds, nodes and servers share. */
import http from 'node:http';
import https from 'node:https';

export interface Answer {
  readonly status: number;
  /** The reason phrase; the usual one of the status when absent. */
  readonly reason?: string;
  readonly type?: string;
  readonly body: string | Buffer;
}

/** Requests of 15 MB must pass, and so must their replies, which base64 makes longer. */
const MOST_BYTES = 32 * 1024 * 1024;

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
  const headers = {
    'Content-Length': Buffer.byteLength(answer.body),
    ...(answer.type && { 'Content-Type': answer.type }),
  };
  const reason = answer.reason ?? http.STATUS_CODES[answer.status] ?? 'Unknown';
  response.writeHead(answer.status, reason, headers).end(answer.body);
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
