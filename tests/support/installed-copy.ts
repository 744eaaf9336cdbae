/** An installed copy with a program of one line, and releases for it. */
import { execFileSync, spawnSync } from 'node:child_process';
import { createHash, generateKeyPairSync, type KeyObject, sign } from 'node:crypto';
import {
  appendFileSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { PLATFORM, type Release } from '../../src/main/updater/feed';

export const INSTALLED = '1.0.0';

/** Answers the folder of its version. */
export function install(folder: string): string {
  rmSync(path.join(folder, 'mivra'), { recursive: true, force: true });
  const program = writeVersion(folder, INSTALLED, `echo ${INSTALLED}`);
  symlinkSync(`versions/${INSTALLED}`, path.join(folder, 'mivra/current'));
  cpSync(path.join(program, 'launcher'), path.join(folder, 'mivra'), { recursive: true });
  return program;
}

function writeVersion(folder: string, version: string, script: string): string {
  const place = path.join(folder, 'mivra/versions', version);
  mkdirSync(place, { recursive: true });
  writeFileSync(path.join(place, 'start'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  mkdirSync(path.join(place, 'launcher'), { recursive: true });
  for (const file of ['mivra', 'mivra.desktop', 'add-to-menu']) {
    copyFileSync(`scripts/linux/${file}`, path.join(place, 'launcher', file));
  }
  return place;
}

/** Each second that the launcher waits is a moment here. */
export function hurry(folder: string): NodeJS.ProcessEnv {
  const sleep = path.join(folder, 'sleep');
  // A launcher that runs already may be calling it, and nobody can write to it then.
  if (!existsSync(sleep)) {
    writeFileSync(sleep, '#!/bin/sh\nexec /bin/sleep 0.01\n', { mode: 0o755 });
  }
  return { ...process.env, PATH: `${folder}:${process.env.PATH}` };
}

/** What its user gets to see: the version that runs in the end. */
export function launch(folder: string): string {
  const launcher = path.join(folder, 'mivra/mivra');
  return spawnSync(launcher, { encoding: 'utf8', env: hurry(folder) }).stdout.trim();
}

/** Releases of a key of their own, in a folder as a server has it. */
export class Releases {
  readonly publicKey: string;
  readonly #privateKey: KeyObject;

  constructor(readonly folder: string) {
    const { publicKey, privateKey } = generateKeyPairSync('ed25519');
    this.#privateKey = privateKey;
    const { x = '' } = publicKey.export({ format: 'jwk' });
    this.publicKey = Buffer.from(x, 'base64url').toString('hex');
    mkdirSync(folder);
  }

  /** `changes` go into the feed before it is signed. */
  publish(version: string, script = `echo ${version}`, changes: Partial<Release> = {}): void {
    const source = path.join(this.folder, 'source');
    const place = writeVersion(source, version, script);
    appendFileSync(path.join(place, 'launcher/mivra'), `# That of ${version}\n`);
    const archive = path.join(this.folder, 'archive.tar.gz');
    execFileSync('tar', ['-czf', archive, '-C', source, 'mivra']);
    const bytes = readFileSync(archive);
    const release = JSON.stringify({
      version,
      platform: PLATFORM,
      archive: 'archive.tar.gz',
      size: bytes.length,
      sha256: createHash('sha256').update(bytes).digest('hex'),
      ...changes,
    });
    const signature = sign(null, Buffer.from(release), this.#privateKey).toString('hex');
    this.writeFeed({ release, signature });
  }

  readFeed(): { release: string; signature: string } {
    return JSON.parse(readFileSync(this.#feedFile, 'utf8'));
  }

  writeFeed(feed: { release: string; signature: string }): void {
    writeFileSync(this.#feedFile, JSON.stringify(feed));
  }

  get #feedFile(): string {
    return path.join(this.folder, `${PLATFORM}.json`);
  }
}
