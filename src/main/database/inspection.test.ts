import { afterEach, expect, test, vi } from 'vitest';
import { endInspection, inspect } from './inspection';

const { execPath } = process;
afterEach(() => {
  process.execPath = execPath;
});

test('an inspector that does not start holds up neither the database nor its end', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  process.execPath = '/no/such/program';
  const inspection = inspect({ path: 'db.sqlite', key: '' });
  await endInspection();
  expect(await inspection).toBeUndefined();
  expect(logged).toHaveBeenCalled();
});
