/** Fetches new versions from the release server. Nothing is unpacked before it proved to be what was released. */
import { createHash } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import isNewer from 'semver/functions/gt.js';
import type { NetworkFile } from '../../core/network-file';
import { nodeHttpClient, openNodeHttpStream } from '../../shell/main/http-client';
import { PLATFORM, type Release, readFeed } from './feed';
import type { Installation } from './installation';

/** The bytes of an archive add the time that they take on a slow line. */
const ANSWER_TIMEOUT_MS = 30_000;
const MOST_FEED_BYTES = 64 * 1024;

export interface UpdateClient {
  readonly currentVersion: string;
  /** What the release server has, be it newer or not. */
  checkForUpdates(): Promise<Release>;
  /** Puts the release beside this version, ready for the end of the program. */
  downloadUpdate(release: Release): Promise<void>;
}

export function createUpdateClient(
  { feed, publicKey }: NonNullable<NetworkFile['releases']>,
  installation: Pick<Installation, 'createArchive' | 'unpack'>,
  currentVersion: string,
): UpdateClient {
  const feedUrl = new URL(`${PLATFORM}.json`, feed.endsWith('/') ? feed : `${feed}/`);

  return {
    currentVersion,

    async checkForUpdates() {
      const { status, body } = await nodeHttpClient({
        url: feedUrl.href,
        timeoutMs: ANSWER_TIMEOUT_MS,
        maxBodyBytes: MOST_FEED_BYTES,
      });
      checkStatus(status, feedUrl);
      return readFeed(Buffer.from(body).toString(), publicKey);
    },

    async downloadUpdate(release) {
      if (!isNewer(release.version, currentVersion)) {
        throw new Error(`Version ${release.version} is no newer than ${currentVersion}`);
      }
      const archive = await installation.createArchive();
      try {
        await download(new URL(release.archive, feedUrl), archive, release);
        await installation.unpack(release.version, archive);
      } finally {
        await archive.close();
      }
    },
  };
}

async function download(url: URL, file: FileHandle, { size, sha256 }: Release): Promise<void> {
  const reply = await openNodeHttpStream({
    url: url.href,
    timeoutMs: ANSWER_TIMEOUT_MS,
    maxBodyBytes: size,
  });
  const hash = createHash('sha256');
  try {
    checkStatus(reply.status, url);
    for await (const chunk of reply.body) {
      hash.update(chunk);
      await file.appendFile(chunk);
    }
  } finally {
    reply.close();
  }
  if (hash.digest('hex') !== sha256) {
    throw new Error(`${url} is not the archive that was released`);
  }
}

function checkStatus(status: number, url: URL): void {
  if (status !== 200) {
    throw new Error(`The release server answered ${status} for ${url}`);
  }
}
