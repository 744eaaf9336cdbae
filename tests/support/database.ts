/** An encrypted database of a test's or bench's own, with the newest schema, as the open instance. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { connectToDatabase } from '../../src/main/database/client';
import { answerJob } from '../../src/main/database/jobs';
import { createMessageOrder } from '../../src/main/database/message-order';
import { updateSchema } from '../../src/main/database/migrations/update-schema';
import { type Connection, setGlobalInstance } from '../../src/main/database/open-instance';
import { openAndSetUpSQLCipher } from '../../src/main/database/opening';

export interface TestDatabase {
  readonly connection: Connection;
  /** Closes and deletes it. */
  readonly end: () => void;
}

/** It is empty, or a copy of another one. */
export function openTestDatabase(original?: Connection): TestDatabase {
  const folder = mkdtempSync(path.join(tmpdir(), 'mivra-database-'));
  const file = path.join(folder, 'db.sqlite');
  original?.prepare('VACUUM INTO ?').run(file);
  const connection = openAndSetUpSQLCipher(file, { key: 'ab'.repeat(32) });
  updateSchema(connection);
  setGlobalInstance(connection);
  createMessageOrder(connection);
  return {
    connection,
    end: () => {
      setGlobalInstance(null);
      connection.close();
      rmSync(folder, { recursive: true });
    },
  };
}

/** The main process then finds the database on the test's own thread. */
export function connectToDatabaseHere(): void {
  connectToDatabase({
    on(_event, listener) {
      this.postMessage = job => {
        const reply = structuredClone(answerJob(structuredClone(job)));
        queueMicrotask(() => listener(reply));
      };
    },
    postMessage() {},
  });
}
