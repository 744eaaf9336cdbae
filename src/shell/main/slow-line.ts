/** The time that large requests and replies need on a slow line. */
import type { ClientRequest } from 'node:http';

/** Bytes in each millisecond: 256 kbit/s. */
const SLOWEST_LINE = 32;
const PIECE_BYTES = 64 * 1024;

interface TimeLimit {
  /** By the time that so many bytes take on the slowest line. */
  prolong(bytes: number): void;
  end(): void;
}

export function startTimeLimit(timeoutMs: number, stop: () => void): TimeLimit {
  let deadline = performance.now() + timeoutMs;
  let timer: NodeJS.Timeout | undefined = setTimeout(stop, timeoutMs);
  return {
    prolong(bytes) {
      if (timer) {
        deadline += bytes / SLOWEST_LINE;
        clearTimeout(timer);
        timer = setTimeout(stop, deadline - performance.now());
      }
    },
    end() {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}

/** Piece by piece, which shows how the line takes them. */
export function sendBody(
  request: ClientRequest,
  body: string | Uint8Array,
  onSent: (bytes: number) => void,
): void {
  const bytes = typeof body === 'string' ? Buffer.from(body) : body;
  if (bytes.length > 0) {
    request.setHeader('Content-Length', bytes.length);
  }
  const sendFrom = (start: number) => {
    const piece = bytes.subarray(start, start + PIECE_BYTES);
    if (start + PIECE_BYTES >= bytes.length) {
      request.end(piece);
      return;
    }
    request.write(piece, error => {
      if (!error) {
        onSent(piece.length);
        sendFrom(start + PIECE_BYTES);
      }
    });
  };
  sendFrom(0);
}
