/** The program's road to the outside: requests over connections that stay open for the next one. */
import { createHash } from 'node:crypto';
import http from 'node:http';
import https from 'node:https';
import tls from 'node:tls';
import type { HttpClient, HttpRequest, HttpResponse, PinnedCertificate } from '../http';

const plainAgent = new http.Agent({ keepAlive: true });
const systemAgent = new https.Agent({ keepAlive: true });
/** For servers that prove themselves otherwise: service nodes by the keys that requests are encrypted to. */
const anyCertificateAgent = new https.Agent({ keepAlive: true, rejectUnauthorized: false });

export const nodeHttpClient: HttpClient = async request => {
  try {
    return await sendOnce(request);
  } catch (error) {
    if (error instanceof StaleConnectionError) {
      return await sendOnce(request);
    }
    throw error;
  }
};

/** The server closed a kept connection in the moment that we used it again, so it never read the request. */
class StaleConnectionError extends Error {}

function sendOnce({
  url,
  method = 'GET',
  headers,
  body,
  timeoutMs,
  tls: tlsRule,
  signal,
}: HttpRequest): Promise<HttpResponse> {
  return new Promise((resolve, reject) => {
    const isSecure = new URL(url).protocol === 'https:';
    const request = (isSecure ? https : http).request(url, {
      method,
      headers,
      agent: isSecure ? agentFor(tlsRule) : plainAgent,
    });

    const stop = (name: string, reason: string) => {
      settle(() => reject(Object.assign(new Error(`${method} ${url}: ${reason}`), { name })));
      request.destroy();
    };
    const abort = () => stop('AbortError', 'aborted');
    const timer =
      timeoutMs === undefined
        ? undefined
        : setTimeout(() => stop('TimeoutError', `no whole reply in ${timeoutMs} ms`), timeoutMs);
    const settle = (finish: () => void) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', abort);
      finish();
    };
    const fail = (error: NodeJS.ErrnoException) => settle(() => reject(error));

    request.on('error', (error: NodeJS.ErrnoException) =>
      fail(
        request.reusedSocket && error.code === 'ECONNRESET' ? new StaleConnectionError() : error,
      ),
    );
    request.on('response', response => {
      const chunks: Buffer[] = [];
      response.on('data', chunk => chunks.push(chunk));
      response.on('error', fail);
      response.on('end', () =>
        settle(() =>
          resolve({
            status: response.statusCode ?? 0,
            statusText: response.statusMessage ?? '',
            headers: Object.fromEntries(
              Object.entries(response.headers).map(([name, value]) => [name, String(value)]),
            ),
            body: chunks.length === 1 ? (chunks[0] as Buffer) : Buffer.concat(chunks),
          }),
        ),
      );
    });
    if (signal?.aborted) {
      abort();
      return;
    }
    signal?.addEventListener('abort', abort);
    request.end(body);
  });
}

function agentFor(rule: HttpRequest['tls']): https.Agent {
  if (rule === undefined) {
    return systemAgent;
  }
  return rule === 'any-certificate' ? anyCertificateAgent : pinnedAgent(rule);
}

/** Serves one request. A resumed session would skip the checks, so it keeps none. */
function pinnedAgent({ ca, keyPin, certificatePin }: PinnedCertificate): https.Agent {
  return new https.Agent({
    ca,
    maxCachedSessions: 0,
    checkServerIdentity(host, certificate) {
      const hostError = tls.checkServerIdentity(host, certificate);
      if (hostError) {
        return hostError;
      }
      const { pubkey, fingerprint256, subject } = certificate;
      if (!pubkey || createHash('sha256').update(pubkey).digest('base64') !== keyPin) {
        return pinError('public key', subject.CN);
      }
      return fingerprint256 === certificatePin ? undefined : pinError('certificate', subject.CN);
    },
  });
}

function pinError(what: string, commonName: string | string[] | undefined): Error {
  return new Error(
    `Certificate verification error: The ${what} of '${commonName}' does not match our pinned fingerprint`,
  );
}
