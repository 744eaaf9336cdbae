/** Tells whether a database file is whole. */
import { DAMAGED } from './error-codes';
import type { Connection } from './open-instance';

/**
 * Reads every page. The cipher's own check is unknown to this library and would answer nothing, as if all were well; but
 * a page whose authentication code is wrong cannot be read, and the database's check stumbles over it.
 */
export function checkIntegrity(connection: Connection): void {
  let result: string;
  try {
    result = String(connection.pragma('quick_check(1)', { simple: true }));
  } catch (error) {
    result = `unable to get the page: ${(error as Error).message}`;
  }
  if (result === 'ok') {
    return;
  }
  const check = /(unable|failed) to get (the )?page/.test(result)
    ? 'Cipher integrity check'
    : 'Integrity check';
  throw Object.assign(new Error(`${check} failed: ${result}`), { code: DAMAGED });
}
