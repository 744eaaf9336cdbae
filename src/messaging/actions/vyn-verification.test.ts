import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alice, closeAccount, openAccount, us } from '../../../tests/support/conversations';
import { getToastIds, openScreenStore } from '../../../tests/support/screen-store';
import { Storage } from '../../data/item-store';
import { getMivraIDForWuxName } from '../../network/name-service';
import { closeToast } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import { isLinkedMivraIDWithVynForDeamon, linkVyn } from './vyn-verification';

vi.mock('../../network/name-service', () => ({ getMivraIDForWuxName: vi.fn() }));

beforeEach(async () => {
  await openAccount({ id: us, type: 'private' });
  openScreenStore();
  vi.stubGlobal('navigator', { onLine: true });
  await linkVyn('Emil.zqv');
});
afterEach(async () => {
  getToastIds().forEach(closeToast);
  vi.unstubAllGlobals();
  await closeAccount();
});

type Case = [
  situation: string,
  typedName: string | undefined,
  answer: string | undefined,
  isOurs: boolean,
  toasts: string[],
  staysLinked: boolean,
  wasAnswered: boolean,
];

test.each<Case>([
  ['the linked name leads to us', undefined, us, true, [], true, true],
  ['it leads to somebody else', undefined, alice, false, ['invalid'], false, true],
  ['nobody can tell', undefined, undefined, false, [], true, false],
  ['a new name leads to us', 'jonas.zqv', us, true, ['success'], true, true],
  ['a new name is mistyped', 'jonsa.zqv', alice, false, ['invalid'], true, true],
  ['the linked name is typed, and lost', 'EMIL.zqv', alice, false, ['invalid'], false, true],
  ['nobody can tell of a new name', 'jonas.zqv', undefined, false, ['invalid'], true, false],
])('%s', async (_, typedName, answer, isOurs, toasts, staysLinked, wasAnswered) => {
  const asked = vi.mocked(getMivraIDForWuxName);
  if (answer) {
    asked.mockResolvedValue(answer);
  } else {
    asked.mockRejectedValue(new Error('No node answers'));
  }
  expect(await isLinkedMivraIDWithVynForDeamon(typedName)).toBe(isOurs);
  expect(getToastIds()).toEqual(toasts);
  expect(Storage.get('ourVynName')).toBe(staysLinked ? 'Emil.zqv' : '');
  expect(getConversationController().getOrThrow(us).vynHolder()).toBe(staysLinked);
  expect(globalThis.inboxStore?.getState().isVerifyVynCalled).toBe(wasAnswered);
});
