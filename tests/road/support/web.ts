/** Web pages on this machine, for the previews of links. */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { selfSignedCertificate } from '../../../localnet/certificate';

const ADDRESS = '127.0.0.1';

export interface Page {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array;
}

export interface Web {
  readonly url: string;
  /** For a program that is to trust the server. */
  readonly env: NodeJS.ProcessEnv;
  /** The paths that were asked for. */
  readonly requests: string[];
  close(): Promise<void>;
}

/** A path that is not among the pages never gets an answer. */
export async function startWeb(pages: Readonly<Record<string, Page>>): Promise<Web> {
  const certificate = selfSignedCertificate('web', ADDRESS);
  const folder = await mkdtemp(path.join(os.tmpdir(), 'mivra-web-'));
  const authority = path.join(folder, 'authority.pem');
  await writeFile(authority, certificate.cert);
  const requests: string[] = [];
  const server = https.createServer(certificate, ({ url = '' }, response) => {
    requests.push(url);
    const page = pages[url];
    if (page) {
      const { status = 200, headers = { 'Content-Type': 'text/html' }, body = '' } = page;
      const length = { 'Content-Length': Buffer.byteLength(body) };
      response.writeHead(status, { ...headers, ...length }).end(body);
    }
  });
  await new Promise<void>(resolve => server.listen(0, ADDRESS, resolve));
  return {
    url: `https://${ADDRESS}:${(server.address() as AddressInfo).port}`,
    env: { NODE_EXTRA_CA_CERTS: authority },
    requests,
    async close() {
      server.closeAllConnections();
      server.close();
      await rm(folder, { recursive: true });
    },
  };
}
