/**
 * For tests that leave no harm: the `test` of this file hands them a user whose program starts once for all tests of a
 * file. Nobody else is there, and no network answers.
 */
import { test as base } from 'vitest';
import { createAccount, startUser } from './accounts';
import { endPrograms } from './program';

export const test = base.extend(
  'user',
  { scope: 'file' },
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads there what else is needed
  async ({}, { onCleanup }) => {
    onCleanup(endPrograms);
    return startUser(await createAccount());
  },
);
