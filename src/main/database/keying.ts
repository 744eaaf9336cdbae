/** How a key text is applied to a database file. The stored key and an app password are treated alike. */
import type { Connection } from './open-instance';

/** Finds a character that is no hex digit. */
const HEX_KEY = /[^0-9A-Fa-f]/;

/**
 * Hex digits alone go in the raw notation, where 64 of them are the 256-bit key itself; any other text is a passphrase
 * from which the key is derived.
 */
export function keyNotation(keyText: string): string {
  return HEX_KEY.test(keyText) ? keyText : `x'${keyText}'`;
}

/** Must come first on a new connection, right after the cipher's settings. */
export function keyDatabase(connection: Connection, keyText: string): void {
  connection.pragma(`key = ${keyLiteral(keyText)}`);
}

export function rekeySchema(connection: Connection, schema: string, keyText: string): void {
  connection.pragma(`${schema}.rekey = ${keyLiteral(keyText)}`);
}

/** The key's statements take no bound value. */
function keyLiteral(keyText: string): string {
  return `'${keyNotation(keyText).replaceAll("'", "''")}'`;
}
