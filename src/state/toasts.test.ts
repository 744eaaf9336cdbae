import { beforeEach, expect, test, vi } from 'vitest';
import texts from '../../_locales/en/messages.json';
import { createTestStore } from '../../tests/support/stage';
import { setupi18n } from '../core/i18n';
import { MivraSettingCategory } from './section';
import { closeToast, getToasts, subscribeToToasts, ToastUtils } from './toasts';

beforeEach(() => {
  globalThis.i18n = setupi18n('en', texts);
  for (const { id } of getToasts()) {
    closeToast(id);
  }
});

test.each([
  [() => ToastUtils.pushFileSizeErrorAsByte(1500), 'fileSizeWarning', 'Max size: 1.5 kB'],
  [() => ToastUtils.pushFileSizeErrorAsByte(999), 'fileSizeWarning', 'Max size: 0.999 kB'],
  [() => ToastUtils.pushFileSizeErrorAsByte(6e6), 'fileSizeWarning', 'Max size: 6 MB'],
  [() => ToastUtils.pushFileSizeErrorAsByte(5e12), 'fileSizeWarning', 'Max size: 5000 GB'],
  [() => ToastUtils.pushUnableToCall(), 'unableToCall', 'Cancel your ongoing call first'],
  [() => ToastUtils.pushMustBeApproved(), 'mustBeApproved', undefined],
])('%s', (push, id, description) => {
  push();
  expect(getToasts()).toMatchObject([{ id, description }]);
});

test('a toast takes the place of the one with its id, and comes back once that was closed', () => {
  const listener = vi.fn();
  const stop = subscribeToToasts(listener);
  ToastUtils.pushedMissedCall('Bob');
  ToastUtils.pushNoCameraFound();
  ToastUtils.pushedMissedCallNotApproved('Bob');
  expect(getToasts().map(({ id }) => id)).toEqual(['missedCall', 'noCameraFound']);
  expect(getToasts()[0]?.description).toMatch(/^Call missed from 'Bob'/);
  closeToast('missedCall');
  closeToast('missedCall');
  expect(getToasts().map(({ id }) => id)).toEqual(['noCameraFound']);
  expect(listener).toHaveBeenCalledTimes(4);
  stop();
  ToastUtils.pushedMissedCall('Bob');
  expect(listener).toHaveBeenCalledTimes(4);
});

test.each(['pushVideoCallPermissionNeeded', 'pushAudioPermissionNeeded'] as const)(
  'a click on %s leads to the privacy settings, where there are any',
  push => {
    ToastUtils[push]();
    const click = () => getToasts()[0]?.onToastClick?.();
    expect(click).not.toThrow();
    const store = createTestStore();
    vi.stubGlobal('inboxStore', store);
    click();
    vi.unstubAllGlobals();
    expect(store.getState().section.focusedSettingsSection).toBe(MivraSettingCategory.Privacy);
  },
);
