/** What installed copies trust new versions by: a feed beside the archive, signed with a key that never lies here. */
import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  sign,
} from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { root } from './setup.mjs';

/** Writes the private key and answers the public one, as `releases.publicKey` of the network file wants it. */
export function createKey(file) {
  if (!path.relative(root, path.resolve(file)).startsWith('..')) {
    throw new Error(`The key must lie outside the project, not at ${file}`);
  }
  const { privateKey } = generateKeyPairSync('ed25519');
  const text = privateKey.export({ type: 'pkcs8', format: 'pem' });
  // Whoever loses a key reaches no installed copy any more.
  writeFileSync(file, text, { mode: 0o600, flag: 'wx' });
  return publicKeyOf(privateKey);
}

/** Writes the feed that tells of the archive, and answers its path. Both go to the folder that `releases.feed` names. */
export function writeFeed(archive, version, keyFile) {
  const bytes = readFileSync(archive);
  const platform = `${process.platform}-${process.arch}`;
  const release = JSON.stringify({
    version,
    platform,
    archive: path.basename(archive),
    size: bytes.length,
    sha256: createHash('sha256').update(bytes).digest('hex'),
  });
  const key = createPrivateKey(readFileSync(keyFile));
  const signature = sign(null, Buffer.from(release), key).toString('hex');
  const file = path.join(path.dirname(archive), `${platform}.json`);
  writeFileSync(file, `${JSON.stringify({ release, signature }, null, 2)}\n`);
  return file;
}

function publicKeyOf(privateKey) {
  const { x } = createPublicKey(privateKey).export({ format: 'jwk' });
  return Buffer.from(x, 'base64url').toString('hex');
}
