import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeAccount, openAccount } from '../../../tests/support/conversations';
import { getToastIds } from '../../../tests/support/screen-store';
import { generateHash } from '../../core/password-rules';
import { Data } from '../../data/data';
import { setPassword } from '../../shell/page/window-calls';
import { closeToast, getToasts } from '../../state/toasts';
import { applyPassword } from './app-password';

vi.mock('../../shell/page/window-calls', () => ({ setPassword: vi.fn(async () => {}) }));

beforeEach(() => openAccount());
afterEach(async () => {
  await closeAccount();
  vi.mocked(setPassword).mockClear();
  getToastIds().forEach(closeToast);
});

type Case = [
  action: 'set' | 'change' | 'remove',
  stored: string,
  typed: [current: string, chosen: string, repeated: string],
  toast: string,
  sent?: Parameters<typeof setPassword>,
];

test.each<Case>([
  ['set', '', ['', 'lamp', 'lamp'], 'setPasswordSuccessToast', ['lamp', null]],
  ['set', '', ['', 'oil', 'oil'], 'validatePassword'],
  ['set', '', ['', 'lamp', 'lamb'], 'setPasswordInvalid'],
  ['change', 'lamp', ['lamp', 'shed', 'shed'], 'setPasswordSuccessToast', ['shed', 'lamp']],
  ['change', 'lamp', ['wrong', 'oil', 'lamp'], 'validatePassword'],
  ['change', 'lamp', ['lamp', 'shed', 'lamp'], 'oldPasswordAndNewPasswordSame'],
  ['change', 'lamp', ['wrong', 'shed', 'shell'], 'passwordsDoNotMatch'],
  ['change', 'lamp', ['wrong', 'shed', 'shed'], 'changePasswordInvalid'],
  ['remove', 'lamp', ['lamp', '', ''], 'setPasswordSuccessToast', [null, 'lamp']],
  ['remove', 'lamp', ['', '', ''], 'removePasswordInvalid'],
])('%s with %j stored and %j typed shows %s', async (action, stored, typed, toast, sent) => {
  vi.spyOn(Data, 'getPasswordHash').mockResolvedValue(generateHash(stored));
  const [current, chosen, repeated] = typed;
  expect(await applyPassword(action, { current, chosen, repeated })).toBe(Boolean(sent));
  expect(getToastIds()).toEqual([toast]);
  expect(vi.mocked(setPassword).mock.calls).toEqual(sent ? [sent] : []);
});

test('the user reads why the main process refuses, until it no longer does', async () => {
  vi.mocked(setPassword).mockRejectedValueOnce(new Error('The disk is full'));
  const entries = { current: '', chosen: 'lamp', repeated: 'lamp' };
  expect(await applyPassword('set', entries)).toBe(false);
  expect(getToasts()).toMatchObject([{ type: 'error', title: 'The disk is full' }]);
  await applyPassword('set', entries);
  expect(getToasts()).toMatchObject([{ type: 'success' }]);
});
