import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { makeConversation } from '../../../tests/support/props';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { getConversationToCome } from '../../messaging/conversations/open-conversation';
import type { ConversationModelProps } from '../../state/conversation-props';
import {
  conversationAdded,
  openConversationExternal,
  quoteMessage,
} from '../../state/conversations';
import { updateDraftForConversation } from '../../state/drafts';
import {
  keepRecordingInConversation,
  removeRecordingInConversation,
} from '../../state/staged-attachments';
import { getToasts } from '../../state/toasts';
import { AudioPlayerProvider } from '../media/AudioPlayer';
import { CompositionBox } from './CompositionBox';
import { withMicrophone } from './recorder/with-microphone';

vi.mock('./recorder/with-microphone');
vi.mock('../../messaging/conversations/open-conversation');

const onChoseAttachments = vi.fn();

beforeEach(() => void vi.clearAllMocks());

function open(props: Partial<ConversationModelProps> = {}) {
  const id = 'alice';
  const store = createTestStore();
  globalThis.inboxStore = store;
  store.dispatch(conversationAdded({ id, data: makeConversation({ id, ...props }) }));
  store.dispatch(
    openConversationExternal({
      ...{ conversationKey: id, firstUnreadIdOnOpen: undefined },
      ...{ mostRecentMessageIdOnOpen: null, initialMessages: [] },
    }),
  );
  updateDraftForConversation({ conversationKey: id, draft: '' });
  render(
    <AudioPlayerProvider>
      <CompositionBox
        sendMessage={() => {}}
        stagedAttachments={[]}
        onChoseAttachments={onChoseAttachments}
      />
    </AudioPlayerProvider>,
    store,
  );
}

test.each<[string, Partial<ConversationModelProps>, string, string[]]>([
  ['a contact', {}, 'true', ['Attachment', 'Emoji', 'Record a voice message']],
  ['a group we were removed from', { type: 'group', isKickedFromGroup: true }, 'false', []],
])('to %s', (_title, props, isEditable, buttons) => {
  open(props);
  expect(screen.getByRole('textbox').getAttribute('contenteditable')).toBe(isEditable);
  expect(screen.queryAllByRole('button').map(button => button.getAttribute('aria-label'))).toEqual(
    buttons,
  );
});

test.each<[ConversationModelProps['type'], string]>([
  ['group', 'Ask (...ababab) at once'],
  ['private', `Ask @c7${'ab'.repeat(32)} at once`],
])('who is mentioned in the answered message has a name: %s', (type, shown) => {
  open({ type });
  const text = `Ask @c7${'ab'.repeat(32)} *at once*`;
  const quote = { id: '1', author: 'bob', text, attachments: [], convoId: 'alice' };
  act(
    () => void globalThis.inboxStore?.dispatch(quoteMessage({ ...quote, direction: 'incoming' })),
  );
  expect(screen.getByText('at once').parentElement?.textContent).toBe(shown);
});

test('a recording that was neither sent nor deleted stands in the place of the text', () => {
  open();
  const ofAlice = { conversationKey: 'alice' };
  const recording = { blob: new Blob(), duration: 83 };
  act(
    () =>
      void globalThis.inboxStore?.dispatch(keepRecordingInConversation({ ...ofAlice, recording })),
  );
  screen.getByRole('button', { name: 'Delete' });
  expect(screen.queryByRole('textbox')).toBeNull();
  // As when it is on its way.
  act(() => void globalThis.inboxStore?.dispatch(removeRecordingInConversation(ofAlice)));
  screen.getByRole('textbox');
});

test('blanks alone cannot be sent', () => {
  open();
  const write = (draft: string) =>
    act(() => updateDraftForConversation({ conversationKey: 'alice', draft }));
  write(' \n\n');
  expect(screen.queryByLabelText('Send')).toBeNull();
  write('a');
  expect(screen.queryByLabelText('Send')).not.toBeNull();
});

test('who clicks here writes on, while files are still stored too', async () => {
  open();
  act(() => updateDraftForConversation({ conversationKey: 'alice', draft: 'a' }));
  const textbox = screen.getByRole('textbox');
  // Here it would take no focus without.
  textbox.tabIndex = 0;
  for (const place of [screen.getByLabelText('Send'), textbox.parentElement as HTMLElement]) {
    act(() => textbox.blur());
    await userEvent.click(place);
    await waitFor(() => expect(document.activeElement).toBe(textbox));
  }
});

test('what is typed goes on here from wherever nothing takes it', async () => {
  open();
  const textbox = screen.getByRole('textbox');
  textbox.tabIndex = 0;
  const button = screen.getByLabelText('Emoji');
  const search = document.body.appendChild(document.createElement('input'));
  for (const [start, keys, end] of [
    [button, 'a', textbox],
    [button, '{Control>}c{/Control}', button],
    [search, 'a', search],
  ] as const) {
    act(() => start.focus());
    await userEvent.keyboard(keys);
    expect(document.activeElement).toBe(end);
  }
  search.remove();
});

test.each([
  ['stays where it is in a dialog', '<div aria-modal="true"><input /></div>', false],
  ['goes on here after the name of a new group', '<input />', true],
])('what is typed while a chat opens %s', async (_, markup, goesOn) => {
  const place = document.body.appendChild(document.createElement('div'));
  place.innerHTML = markup;
  place.querySelector('input')?.focus();
  open();
  await act(async () => {});
  place.remove();
  // In a browser the focus follows the caret.
  const text = document.querySelector('[contenteditable]');
  expect(text?.contains(getSelection()?.anchorNode ?? null)).toBe(goesOn);
});

test('what is typed while another chat opens is not meant for this one', async () => {
  open();
  await act(async () => {});
  const button = screen.getByLabelText('Emoji');
  act(() => button.focus());
  vi.mocked(getConversationToCome).mockReturnValueOnce('bob');
  await userEvent.keyboard('a');
  expect(document.activeElement).toBe(button);
});

test('the second half of a double click on "Send" neither records nor takes the focus', () => {
  open();
  const microphone = screen.getByLabelText('Record a voice message');
  expect(fireEvent.mouseDown(microphone, { detail: 2 })).toBe(false);
  fireEvent.click(microphone, { detail: 2 });
  expect(withMicrophone).not.toHaveBeenCalled();
  fireEvent.click(microphone, { detail: 1 });
  expect(withMicrophone).toHaveBeenCalledOnce();
});

test('the last of several pasted pictures is staged', () => {
  open();
  const files = ['a.png', 'b.png'].map(name => new File([], name, { type: 'image/png' }));
  const items = files.map(file => ({ type: file.type, getAsFile: () => file }));
  fireEvent.paste(screen.getByRole('textbox'), {
    clipboardData: { items: [...items, { type: 'text/plain' }], getData: () => '', types: [] },
  });
  expect(onChoseAttachments).toHaveBeenCalledExactlyOnceWith([files[1]]);
});

test('files dropped on the text are staged', () => {
  open();
  const files = [new File([], 'a.pdf')];
  fireEvent.drop(screen.getByRole('textbox'), { dataTransfer: { files } });
  expect(onChoseAttachments).toHaveBeenLastCalledWith(files);
});

test('files are not for those who have not accepted us', async () => {
  open({ didApproveMe: false });
  await userEvent.click(screen.getByLabelText('Attachment'));
  await userEvent.click(await screen.findByText('Media Files'));
  expect(getToasts()).toMatchObject([{ id: 'noMediaUntilApproved' }]);
});

test.each([
  ['a contact', {}, ['Media Files', 'Contacts']],
  ['a room, whose posts carry no contacts', { type: 'group', isPublic: true }, ['Media Files']],
] as const)('what can be attached for %s', async (_title, props, entries) => {
  open(props);
  await userEvent.click(screen.getByLabelText('Attachment'));
  const items = await screen.findAllByRole('menuitem');
  expect(items.map(({ textContent }) => textContent)).toEqual(entries);
});
