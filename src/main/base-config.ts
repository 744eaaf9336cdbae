/** A small JSON file of settings: read once, kept in memory, written whole at every change. */
import { readFileSync, renameSync, unlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { syncFolder } from './sync-folder';

export interface ConfigStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  /** Deletes the file and forgets its values. Fails when there is no file. */
  remove(): void;
}

export function start(
  name: string,
  targetPath: string,
  { allowMalformedOnStartup = false }: { readonly allowMalformedOnStartup?: boolean } = {},
): ConfigStore {
  let values = read();

  function read(): Map<string, unknown> {
    try {
      const parsed = JSON.parse(readFileSync(targetPath, 'utf8'));
      console.log(`config/get: Successfully read ${name} config file`);
      if (!parsed) {
        console.log(`config/get: ${name} config value was falsy, cache is now empty object`);
      }
      return new Map(Object.entries(parsed || {}));
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (!allowMalformedOnStartup && code !== 'ENOENT') {
        // The parser's own message would quote the file, and with it the key.
        throw new Error(`Cannot read the settings in ${targetPath}: ${code ?? 'they are no JSON'}`);
      }
      console.log(`config/get: Did not find ${name} config file, cache is now empty object`);
      return new Map();
    }
  }

  return {
    get: key => values.get(key),
    set(key, value) {
      const changed = new Map(values).set(key, value);
      console.log(`config/set: Saving ${name} config to disk`);
      // A crash while writing must not cost the file, which can hold the database key.
      const temporaryPath = `${targetPath}.tmp`;
      writeFileSync(temporaryPath, JSON.stringify(Object.fromEntries(changed), null, 2), {
        mode: 0o600,
        flush: true,
      });
      renameSync(temporaryPath, targetPath);
      values = changed;
      // What follows may count on it: a database gets a new key only once the file tells of it.
      syncFolder(path.dirname(targetPath));
    },
    remove() {
      console.log(`config/remove: Deleting ${name} config from disk`);
      unlinkSync(targetPath);
      values = new Map();
    },
  };
}
