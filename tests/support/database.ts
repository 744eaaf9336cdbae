/** A fresh database in memory with the whole schema, made the open instance until the test ends. */
import Database from 'better-sqlite3-multiple-ciphers';
import { onTestFinished } from 'vitest';
import { updateSchema } from '../../src/main/database/migrations/update-schema';
import { type Connection, setGlobalInstance } from '../../src/main/database/open-instance';
import { setConnectionRules } from '../../src/main/database/opening';

export function openTestDatabase(): Connection {
  const connection = new Database(':memory:');
  setConnectionRules(connection);
  updateSchema(connection);
  setGlobalInstance(connection);
  onTestFinished(() => {
    setGlobalInstance(null);
    connection.close();
  });
  return connection;
}
