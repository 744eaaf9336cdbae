/** Brings a freshly opened file to the newest schema: each start runs the steps that the file still lacks. */
import { type Connection, tableExists } from '../open-instance';
import { upgradeFtsTable } from './full-text-index';
import { MIVRA_SCHEMA_VERSIONS } from './product-track';
import { SCHEMA_VERSIONS } from './user-version-track';
import {
  createMivraSchemaTable,
  getMivraSchemaVersion,
  getSchemaVersion,
  getSQLCipherVersion,
  getSQLiteVersion,
  getUserVersion,
  setUserVersion,
} from './versions';

/** Files older than `user_version` tell their version by SQLite's counter of schema changes. */
export function migrateSchemaVersion(connection: Connection): void {
  // A file whose `user_version` is above 0 is left alone, so a number once written there is not
  // overwritten from the older counter.
  if (getUserVersion(connection) > 0) {
    return;
  }
  const schemaVersion = getSchemaVersion(connection);
  // A count of 7 is taken over as 7, which leaves steps 8 to 11 due. A count of 25 becomes 16,
  // above the last step, so nothing of this track runs. A count of 0 stays 0 and gets the whole
  // track.
  const userVersion = schemaVersion > 18 ? 16 : schemaVersion;
  console.log(
    `migrateSchemaVersion: Migrating from schema_version ${schemaVersion} to user_version ${userVersion}`,
  );
  setUserVersion(connection, userVersion);
}

export function updateSchema(connection: Connection): void {
  const userVersion = getUserVersion(connection);
  console.log('updateSchema:');
  console.log(` Current user_version: ${userVersion}`);
  console.log(` Most recent db schema: ${SCHEMA_VERSIONS.length}`);
  console.log(` SQLite version: ${getSQLiteVersion(connection)}`);
  console.log(` SQLCipher version: ${getSQLCipherVersion(connection)}`);
  console.log(` (deprecated) schema_version: ${getSchemaVersion(connection)}`);
  // The steps compare with the version read before the loop, not with the numbers written
  // meanwhile. From 3, steps 4 and 6 to 11 run in ascending order. If one throws, those before it
  // stay committed and the next start resumes there.
  for (const step of SCHEMA_VERSIONS) {
    step(userVersion, connection);
  }
  updateMivraSchema(connection);
  upgradeFtsTable(connection);
}

function updateMivraSchema(connection: Connection): void {
  if (!tableExists('mivra_schema', connection)) {
    createMivraSchemaTable(connection);
  }
  const version = getMivraSchemaVersion(connection);
  console.log('updateMivraiSchema:');
  console.log(`Current mivra schema version: ${version};`);
  console.log(`Most recent schema version: ${MIVRA_SCHEMA_VERSIONS.length};`);
  for (const step of MIVRA_SCHEMA_VERSIONS) {
    step(version, connection);
  }
}
