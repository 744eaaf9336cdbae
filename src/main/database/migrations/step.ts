/** A step of either migration track: it runs only on files that lack it, and is done as a whole or not at all. */
import type { Connection } from '../open-instance';

export type MigrationStep = (currentVersion: number, connection: Connection) => void;

export function createStep(
  name: string,
  version: number,
  change: (connection: Connection) => void,
  writeVersion: (connection: Connection) => void,
): MigrationStep {
  return (currentVersion, connection) => {
    if (currentVersion >= version) {
      return;
    }
    console.log(`${name}: starting...`);
    connection.transaction(() => {
      change(connection);
      writeVersion(connection);
    })();
    console.log(`${name}: success!`);
  };
}
