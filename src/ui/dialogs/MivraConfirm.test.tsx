import { fireEvent, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { log } from '../../core/log';
import { settings } from '../../data/settings';
import { showLinkSharingConfirmationModalDialog } from '../../messaging/actions/link-previews';
import { askToConfirm } from '../../state/confirmation';
import { type ConfirmModalProps, updateConfirmModal } from '../../state/modals';
import { getToasts } from '../../state/toasts';
import { ModalContainer } from '../inbox/ModalContainer';
import { MivraToggle } from '../kit/MivraToggle';

const store = createTestStore();
const open = (props: ConfirmModalProps) => store.dispatch(updateConfirmModal(props));
const isOpen = () => store.getState().modals.confirmModal !== null;
const press = (key: string, init = {}) => fireEvent.keyDown(document.body, { key, ...init });

beforeEach(() => {
  vi.stubGlobal('inboxStore', store);
  store.dispatch(updateConfirmModal(null));
  render(
    <>
      <input aria-label="behind" onKeyDown={event => event.key === 'Enter' && open({})} />
      <ModalContainer />
    </>,
    store,
  );
});

test('OK waits for the action, then closes, even after a failure', async () => {
  const warn = vi.spyOn(log, 'warn').mockImplementation(() => {});
  let fail = (_error: Error) => {};
  const onClickOk = vi.fn(() => new Promise((_, reject) => (fail = reject)));
  open({ title: 'Leave', onClickOk });
  await userEvent.click(await screen.findByText('OK'));
  press('Enter');
  expect(screen.getByRole('dialog').getAttribute('aria-busy')).toBe('true');
  expect(onClickOk).toHaveBeenCalledOnce();
  fail(new Error('database or disk is full'));
  await waitFor(() => expect(isOpen()).toBe(false));
  expect(warn).toHaveBeenCalledOnce();
  expect(getToasts()).toMatchObject([{ id: 'diskFull' }]);
});

test('a question that comes of the answer to another one stays', async () => {
  open({ title: 'Chat?', onClickOk: async () => open({ title: 'Leave the group first?' }) });
  await userEvent.click(await screen.findByText('OK'));
  await screen.findByText('Leave the group first?');
  await userEvent.click(screen.getByText('OK'));
  await waitFor(() => expect(isOpen()).toBe(false));
});

test('Cancel closes by itself; Escape only tells the caller', async () => {
  const calls: string[] = [];
  const props = {
    onClickCancel: () => calls.push('cancel'),
    onClickClose: () => calls.push('close'),
  };
  open(props);
  await screen.findByRole('dialog');
  press('Escape');
  expect([calls, isOpen()]).toEqual([['close'], true]);
  await userEvent.click(screen.getByText('Cancel'));
  expect([calls, isOpen()]).toEqual([['close', 'cancel', 'close'], false]);
});

test('the Enter that opened the dialog does not confirm it, however long it is held', async () => {
  const field = screen.getByLabelText('behind');
  field.focus();
  fireEvent.keyDown(field, { key: 'Enter' });
  await screen.findByRole('dialog');
  press('Enter', { repeat: true });
  expect(isOpen()).toBe(true);
  press('Enter');
  await waitFor(() => expect(isOpen()).toBe(false));
});

test('a question that comes by itself waits for the answer to the one before', async () => {
  askToConfirm({ title: 'Leave?' });
  askToConfirm({ title: 'Invite again?', isUnasked: true });
  expect(await screen.findByRole('dialog', { name: 'Leave?' })).toBeTruthy();
  await userEvent.click(screen.getByText('Cancel'));
  expect(await screen.findByRole('dialog', { name: 'Invite again?' })).toBeTruthy();
  await userEvent.click(screen.getByText('Cancel'));
  expect(isOpen()).toBe(false);
});

test('who pastes a link and writes on has allowed no previews', async () => {
  const allow = vi.spyOn(settings.linkPreviews, 'set').mockResolvedValue();
  const clipboardData = { getData: () => 'https://site.test' } as unknown as DataTransfer;
  showLinkSharingConfirmationModalDialog({ clipboardData });
  await screen.findByRole('dialog');
  press('Enter');
  expect(allow).not.toHaveBeenCalled();
  await userEvent.tab();
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  expect(allow).toHaveBeenCalledExactlyOnceWith(true);
  await waitFor(() => expect(isOpen()).toBe(false));
});

test('the dialog keeps the focus and gives it back', async () => {
  const field = screen.getByLabelText('behind');
  field.focus();
  open({ title: 'Leave' });
  const dialog = await screen.findByRole('dialog', { name: 'Leave' });
  expect(document.activeElement).toBe(dialog);
  const order = [];
  for (let i = 0; i < 3; i++) {
    await userEvent.tab();
    order.push(document.activeElement?.textContent);
  }
  expect(order).toEqual(['Cancel', 'OK', 'Cancel']);
  await userEvent.keyboard('{Enter}');
  expect([isOpen(), document.activeElement]).toEqual([false, field]);
});

test('where nothing can be answered yet, neither OK nor Enter does', async () => {
  const onClickOk = vi.fn();
  open({ title: 'Leave', onClickOk, btndisable: true });
  await userEvent.click(await screen.findByText('OK'));
  press('Enter');
  expect([onClickOk.mock.calls.length, isOpen()]).toEqual([0, true]);
});

test('a switch asks first, and a refusal leaves it as it is', async () => {
  const onClick = vi.fn();
  const confirmationDialogParams = { shouldShowConfirm: true, title: 'Sure?' };
  render(
    <MivraToggle active={false} aria-label="Calls" {...{ onClick, confirmationDialogParams }} />,
    store,
  );
  await userEvent.click(screen.getByLabelText('Calls'));
  press('Escape');
  await waitFor(() => expect(isOpen()).toBe(false));
  expect(onClick).not.toHaveBeenCalled();
  await userEvent.click(screen.getByLabelText('Calls'));
  await userEvent.click(await screen.findByText('OK'));
  await waitFor(() => expect(isOpen()).toBe(false));
  expect(onClick).toHaveBeenCalledOnce();
});
