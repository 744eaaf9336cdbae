import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { makeAttachment } from '../../../tests/support/pictures';
import { makeConversation } from '../../../tests/support/props';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { saveAttachmentToDisk } from '../../messaging/actions/save-attachment';
import { startingCallWith } from '../../state/calls';
import { getLightBoxOptions } from '../../state/conversation-list';
import {
  conversationAdded,
  messageExpired,
  openConversationExternal,
  showLightBox,
} from '../../state/conversations';
import { LightBox } from './LightBox';

vi.mock('../../messaging/actions/save-attachment');

function open(count: number, first: number, contentType = 'image/png') {
  const media = Array.from({ length: count }, (_, index) => ({
    index,
    objectURL: `picture ${index}`,
    contentType,
    messageTimestamp: 5,
    messageSender: 'maren',
    messageId: `m${index}`,
    attachment: makeAttachment({ path: `${index}` }),
  }));
  const store = createTestStore();
  store.dispatch(
    openConversationExternal({
      conversationKey: 'maren',
      firstUnreadIdOnOpen: undefined,
      mostRecentMessageIdOnOpen: null,
      initialMessages: [],
    }),
  );
  store.dispatch(showLightBox({ media, attachment: makeAttachment({ path: `${first}` }) }));
  render(<LightBox />, store);
  return store;
}

const readShown = () => screen.getByRole('img').getAttribute('src');
const press = (key: string) => fireEvent.keyDown(window, { key });

test('keys and buttons step to the ends and no further', () => {
  open(3, 1);
  expect(readShown()).toBe('picture 1');
  press('ArrowRight');
  press('ArrowRight');
  expect(readShown()).toBe('picture 2');
  expect(screen.queryByRole('button', { name: 'Next' })).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Previous' }));
  press('ArrowLeft');
  press('ArrowLeft');
  expect(readShown()).toBe('picture 0');
});

test('a picture whose message disappears is not shown any longer, others stay', () => {
  const store = open(3, 1);
  const expire = (messageId: string) =>
    act(() => store.dispatch(messageExpired({ conversationKey: 'maren', messageId })));
  expire('m0');
  expect(readShown()).toBe('picture 1');
  expire('m1');
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('a film that is clicked leaves the keys to the viewer, its menu keeps them', () => {
  open(1, 0, 'video/webm');
  const film = document.querySelector('video') as HTMLElement;
  const focusFilm = (sourceCapabilities: object | null) =>
    fireEvent(
      film,
      Object.assign(new FocusEvent('focusin', { bubbles: true }), { sourceCapabilities }),
    );
  const save = screen.getByRole('button', { name: 'Save' });
  save.focus();
  focusFilm(null);
  expect(document.activeElement).toBe(save);
  focusFilm({ firesTouchEvents: false });
  expect(document.activeElement).toBe(screen.getByRole('dialog'));
});

test('Escape closes a film whose controls keep all keys', () => {
  const watcher = { onclose: () => {}, destroy: vi.fn() };
  vi.stubGlobal(
    'CloseWatcher',
    vi.fn(function watch() {
      return watcher;
    }),
  );
  open(1, 0, 'video/webm');
  act(() => watcher.onclose());
  expect(screen.getByRole('dialog')).toBeTruthy();
  const film = document.querySelector('video') as HTMLElement;
  film.tabIndex = 0;
  film.focus();
  act(() => watcher.onclose());
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(watcher.destroy).toHaveBeenCalled();
});

test('it gives way to a call that begins, and can be opened while we talk', () => {
  const store = open(1, 0);
  const options = getLightBoxOptions(store.getState());
  act(() => {
    store.dispatch(conversationAdded({ id: 'maren', data: makeConversation({ id: 'maren' }) }));
    store.dispatch(startingCallWith({ pubkey: 'maren' }));
  });
  expect(screen.queryByRole('dialog')).toBeNull();
  act(() => void store.dispatch(showLightBox(options)));
  expect(screen.getByRole('dialog')).toBeTruthy();
});

test('it closes on Escape and on a click beside the picture, not on the picture', () => {
  open(1, 0);
  fireEvent.click(screen.getByRole('img'));
  fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  expect(saveAttachmentToDisk).toHaveBeenCalledWith(
    expect.objectContaining({ messageTimestamp: 5, messageSender: 'maren' }),
  );
  // The end of the double click that opened it.
  fireEvent.click(screen.getByRole('dialog'), { detail: 2 });
  expect(screen.getByRole('dialog')).toBeTruthy();
  fireEvent.click(screen.getByRole('dialog'));
  expect(screen.queryByRole('dialog')).toBeNull();
  open(1, 0);
  press('Escape');
  expect(screen.queryByRole('dialog')).toBeNull();
});
