/** The one open database connection of the process, and the statements prepared on it. */
import type Database from 'better-sqlite3-multiple-ciphers';

export type Connection = Database.Database;

let globalInstance: Connection | null = null;

/** The connection becomes the open instance only once it has been migrated and has passed its integrity checks. */
export function setGlobalInstance(connection: Connection | null): void {
  globalInstance = connection;
}

export function isInitialized(): boolean {
  return globalInstance !== null;
}

export function assertGlobalInstance(): Connection {
  if (!globalInstance) {
    throw new Error('globalInstance is not initialized.');
  }
  return globalInstance;
}

/** Lets row operations serve the migrations, whose connection is not the open instance yet. */
export function assertGlobalInstanceOrInstance(connection?: Connection | null): Connection {
  const usable = globalInstance ?? connection;
  if (!usable) {
    throw new Error('neither globalInstance nor initialized is initialized.');
  }
  return usable;
}

const preparedStatements = new WeakMap<Connection, Map<string, Database.Statement>>();

/**
 * A statement prepared once per connection and kept. Statements are shared by their text, so whoever switches one to
 * another result form (`pluck`, `raw`) must do so at every use.
 */
export function prepare<Row = unknown>(
  sql: string,
  connection: Connection = assertGlobalInstance(),
): Database.Statement<unknown[], Row> {
  let statements = preparedStatements.get(connection);
  if (!statements) {
    statements = new Map();
    preparedStatements.set(connection, statements);
  }
  let statement = statements.get(sql);
  if (!statement) {
    statement = connection.prepare(sql);
    statements.set(sql, statement);
  }
  return statement as Database.Statement<unknown[], Row>;
}

export function tableExists(
  name: string,
  connection: Connection = assertGlobalInstance(),
): boolean {
  const sql = "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?";
  return prepare(sql, connection).get(name) !== undefined;
}
