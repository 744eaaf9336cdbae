/** Files below the user-data folder, for pages: no path leads out of it, by dots or by symbolic links. */
import { lstat, mkdir, readdir, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';

export interface UserFiles {
  read(file: string): Promise<Uint8Array>;
  write(file: string, data: Uint8Array): Promise<void>;
  remove(file: string): Promise<void>;
  list(folder: string): Promise<string[]>;
}

export function createUserFiles(root: string): UserFiles {
  async function resolve(name: string): Promise<string> {
    const target = path.resolve(root, name);
    if (!isInside(root, target) || !isInside(await realpath(root), await realPathOf(target))) {
      throw new Error(`The path "${name}" leaves the user-data folder`);
    }
    return target;
  }
  return {
    read: async file => readFile(await resolve(file)),
    async write(file, data) {
      const target = await resolve(file);
      await mkdir(path.dirname(target), { recursive: true });
      try {
        // A power cut must not leave a record whose file is empty.
        await writeFile(target, data, { mode: 0o600, flush: true });
      } catch (error) {
        // The part that a full disk took would keep it full, and no record tells of it.
        await rm(target, { force: true });
        throw error;
      }
    },
    remove: async file => rm(await resolve(file), { force: true }),
    async list(folder) {
      try {
        return await readdir(await resolve(folder));
      } catch (error) {
        if (isMissing(error)) {
          return [];
        }
        throw error;
      }
    },
  };
}

/** Also the folder itself. Windows takes large and small letters for the same. */
export function isInside(folder: string, target: string): boolean {
  const relative = path.relative(folder, target);
  return relative !== '..' && !relative.startsWith(`..${path.sep}`) && !path.isAbsolute(relative);
}

/** Of what doesn't exist yet: the real path of its folder, and its name. */
async function realPathOf(target: string): Promise<string> {
  const exists = await lstat(target).then(
    () => true,
    error => {
      if (isMissing(error)) {
        return false;
      }
      throw error;
    },
  );
  // Fails for a link that leads nowhere: writing through it would make its target.
  return exists
    ? realpath(target)
    : path.join(await realPathOf(path.dirname(target)), path.basename(target));
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}
