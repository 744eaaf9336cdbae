import { expect, test } from 'vitest';
import { openTestDatabase } from './open-test-database';
import { vacuumDatabase } from './upkeep';

test('a large file is compacted once a tenth of it is free', () => {
  const { connection, end } = openTestDatabase();
  connection.exec(`
    CREATE TABLE large (id INTEGER PRIMARY KEY, content);
    WITH RECURSIVE numbers (number) AS (SELECT 1 UNION SELECT number + 1 FROM numbers LIMIT 25)
      INSERT INTO large SELECT number, zeroblob(1000000) FROM numbers;
  `);
  const deleteUpTo = connection.prepare('DELETE FROM large WHERE id <= ?');
  const isCompactedWithout = (deleted: number) => {
    deleteUpTo.run(deleted);
    vacuumDatabase(connection);
    return connection.pragma('freelist_count', { simple: true }) === 0;
  };
  expect([isCompactedWithout(2), isCompactedWithout(3)]).toEqual([false, true]);
  end();
});
