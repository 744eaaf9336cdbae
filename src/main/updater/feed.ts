/** What a release server tells of the newest version: nothing of it counts unless our key signed it. */
import { createPublicKey, verify } from 'node:crypto';

export interface Release {
  readonly version: string;
  /** As `linux-x64`: a server with several must not pass one off as another. */
  readonly platform: string;
  /** The address of the archive, from that of the feed. */
  readonly archive: string;
  readonly size: number;
  /** Of the archive, in hex. */
  readonly sha256: string;
}

export const PLATFORM = `${process.platform}-${process.arch}`;

/** `publicKey` is an Ed25519 key in hex. The feed holds the release as a text, which is signed as it stands. */
export function readFeed(feed: string, publicKey: string): Release {
  const { release, signature } = JSON.parse(feed);
  const key = createPublicKey({
    key: { kty: 'OKP', crv: 'Ed25519', x: Buffer.from(publicKey, 'hex').toString('base64url') },
    format: 'jwk',
  });
  if (!verify(null, Buffer.from(release), key, Buffer.from(signature, 'hex'))) {
    throw new Error('The release feed is not signed with the key of our releases');
  }
  const read: Release = JSON.parse(release);
  if (read.platform !== PLATFORM) {
    throw new Error(`The release feed is that of ${read.platform}, not of ${PLATFORM}`);
  }
  return read;
}
