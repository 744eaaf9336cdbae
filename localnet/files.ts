/** Files that clients left on a server: in memory, or in a folder that outlives the network. */
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { Refusal } from './params';

export class FileStore {
  readonly #inMemory = new Map<string, string>();

  constructor(readonly folder?: string) {}

  /** Takes and gives base64, as files travel. Returns the id. */
  async add(file: string): Promise<string> {
    // Any 64 bits may come: a client that takes the id for a number rounds it.
    const id = `${randomBytes(8).readBigUInt64LE()}`;
    if (this.folder === undefined) {
      this.#inMemory.set(id, file);
    } else {
      await mkdir(this.folder, { recursive: true });
      await writeFile(path.join(this.folder, id), file);
    }
    return id;
  }

  async read(id: string): Promise<string> {
    const file = /^\d+$/.test(id) ? await this.#find(id) : undefined;
    if (file === undefined) {
      throw new Refusal(404, `no file has the id ${id}`);
    }
    return file;
  }

  async #find(id: string): Promise<string | undefined> {
    return this.folder === undefined
      ? this.#inMemory.get(id)
      : readFile(path.join(this.folder, id), 'utf8').catch(() => undefined);
  }
}
