/**
 * An installed copy of the program: each version lies whole in a folder of its own below `versions/`, and `current` leads
 * to the one that starts. The launcher beside them gives a new version up if it doesn't start. It is renewed by the first
 * version that brings another one and has started.
 */
import { execFile } from 'node:child_process';
import {
  accessSync,
  appendFileSync,
  constants,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { type FileHandle, open, rm } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { getAppRootPath } from '../paths';

const run = promisify(execFile);

/** The line by which the launcher counts one. */
const START = 'start\n';

export interface Installation {
  readonly launcher: string;
  /** Some copies belong to the system, which then brings new versions itself. */
  readonly isWritable: boolean;
  /** An empty file without a name: nobody can swap what was checked, and it is gone once it is closed. */
  createArchive(): Promise<FileHandle>;
  /** Puts the version beside this one. It starts in its place once `changeOver` was called. */
  unpack(version: string, archive: FileHandle): Promise<void>;
  /** For the end of the program. Without a new version it does nothing. */
  changeOver(): void;
  /** Whether it tells against this version if it ends now. It does not while the user is asked for the password. */
  countStart(counts: boolean): void;
  /** This version runs: no older one has to stand in for it any more. */
  confirmStart(): Promise<void>;
  /** Whether the last new version had to give way to this one. It is told once. */
  takeFailure(): boolean;
}

/** `programPath` is the folder of the version that runs. Without a result it is no installed copy. */
export function findInstallation(programPath: string): Installation | undefined {
  const versions = path.dirname(programPath);
  const folder = path.dirname(versions);
  const inFolder = (name: string) => path.join(folder, name);
  const [current, trial, failed] = [inFolder('current'), inFolder('trial'), inFolder('failed')];
  if (path.basename(versions) !== 'versions' || !isLink(current)) {
    return undefined;
  }
  const ownName = path.basename(programPath);
  const isWritable = [folder, versions].every(canWrite);
  let next: string | undefined;

  return {
    launcher: inFolder('mivra'),
    isWritable,

    async createArchive() {
      const file = path.join(versions, '.archive');
      const archive = await open(file, 'w+', 0o600);
      await rm(file);
      return archive;
    },

    async unpack(version, archive) {
      const incoming = path.join(versions, '.incoming');
      await rm(incoming, { recursive: true, force: true });
      mkdirSync(incoming);
      const from = `mivra/versions/${version}`;
      const options = ['--no-same-owner', '--strip-components=3', '-C', incoming];
      try {
        await run('tar', ['-xzf', `/proc/${process.pid}/fd/${archive.fd}`, ...options, from]);
        // A power cut must not leave a new version with holes, which may show only once the old one is gone.
        await run('sync', ['-f', incoming]);
        const place = path.join(versions, version);
        await rm(place, { recursive: true, force: true });
        renameSync(incoming, place);
      } finally {
        // A full disk must not stay full.
        await rm(incoming, { recursive: true, force: true });
      }
      next = version;
    },

    changeOver() {
      if (next === undefined || !existsSync(path.join(versions, next))) {
        return;
      }
      // From here on the launcher knows the way back, whichever of the two `current` leads to.
      writeFileSync(trial, `${ownName}\n`, { flush: true });
      const link = `${current}.new`;
      rmSync(link, { force: true });
      symlinkSync(path.join('versions', next), link);
      renameSync(link, current);
    },

    countStart(counts) {
      if (!isWritable || !existsSync(trial)) {
        return;
      }
      try {
        const starts = readFileSync(trial, 'utf8');
        if (counts) {
          appendFileSync(trial, START);
        } else if (starts.endsWith(START)) {
          truncateSync(trial, starts.length - START.length);
        }
      } catch (error) {
        // As on a full disk. It must not keep the user out.
        console.error('A start of the new version could not be counted:', error);
      }
    },

    async confirmStart() {
      // After a fall back that the disk didn't take, `current` still leads elsewhere.
      if (!isWritable || path.basename(readlinkSync(current)) !== ownName) {
        return;
      }
      rmSync(trial, { force: true });
      const others = readdirSync(versions).filter(name => name !== ownName);
      await Promise.all(
        others.map(name => rm(path.join(versions, name), { recursive: true, force: true })),
      );
      renewFiles(path.join(programPath, 'launcher'), folder);
    },

    takeFailure() {
      const isFailed = existsSync(failed);
      rmSync(failed, { force: true });
      return isFailed;
    },
  };
}

/** The copy that this program runs from, if it is an installed one. */
export const ownInstallation = findInstallation(getAppRootPath());

/** Each in one step: whenever the machine loses power, a whole launcher is there. */
function renewFiles(source: string, target: string): void {
  for (const name of readdirSync(source)) {
    const [from, to] = [path.join(source, name), path.join(target, name)];
    const content = readFileSync(from);
    if (!existsSync(to) || !readFileSync(to).equals(content)) {
      writeFileSync(`${to}.new`, content, { mode: statSync(from).mode, flush: true });
      renameSync(`${to}.new`, to);
    }
  }
}

function isLink(file: string): boolean {
  return lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
}

function canWrite(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}
