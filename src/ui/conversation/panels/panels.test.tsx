/*
 * Drives the side panel through the real store and components, while the actions that would change
 * a group or its settings are mocked and merely record their calls. Most tests start with
 * `openPanel`, which opens a conversation and clicks its header, and then act through `press` and
 * read the marked rows through `getMarks`. They watch where the keyboard's focus goes, what Escape
 * undoes, which buttons a kind of conversation offers, and which ids reach the actions. Since a
 * mocked action changes nothing in the store, a test that needs a change dispatches it itself.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { makeConversation } from '../../../../tests/support/props';
import { render } from '../../../../tests/support/render';
import { confirm, getToastIds } from '../../../../tests/support/screen-store';
import { createTestStore, OUR_ID } from '../../../../tests/support/stage';
import { setDisappearingMessagesByConvoId } from '../../../messaging/actions/conversation-settings';
import { inviteContacts } from '../../../messaging/actions/invite-contacts';
import { removeMembers, renameSecretGroup } from '../../../messaging/actions/secret-groups';
import { ExpirationTimerOptions } from '../../../messaging/conversations/timer-choices';
import type { ConversationModelProps } from '../../../state/conversation-props';
import {
  conversationAdded,
  conversationsChanged,
  openConversationExternal,
} from '../../../state/conversations';
import { ConversationHeaderWithDetails } from '../header/ConversationHeader';
import { MivraContactListPanel } from './MivraContactListPanel';
import { ProfileInfo } from './ProfileInfo';

// Vitest lifts these calls above the imports, so the components get the mocks as well, though the
// imports stand first.
vi.mock('../../../messaging/actions/conversation-settings');
vi.mock('../../../messaging/actions/invite-contacts');
vi.mock('../../../messaging/actions/secret-groups');
// The lists of media and files stay empty; the page can still be opened and left.
vi.mock('../../../messaging/conversations/shared-files', () => ({
  getMediaGalleryProps: async () => ({ media: [], documents: [] }),
}));

const ID = `c7${'1'.repeat(64)}`;
const [maren, emil, priya] = ['a', 'b', 'c'].map(digit => `c7${digit.repeat(64)}`) as [
  string,
  string,
  string,
];
/**
 * Priya is known but no member, so tests can let her join, invite her, or name her among the
 * `zombies`.
 */
const group = {
  id: ID,
  type: 'group',
  name: 'Lake House',
  members: [maren, OUR_ID, emil],
  groupAdmins: [OUR_ID],
  weAreAdmin: true,
} as const satisfies Partial<ConversationModelProps>;

/**
 * Every caller has to name its conversation so that the header's button begins with `Lake House`,
 * or the search for the title throws. The title is returned because the focus should come back to
 * it.
 */
function openPanel(props: Partial<ConversationModelProps>) {
  const store = createTestStore({
    timerOptions: { timerOptions: ExpirationTimerOptions.getTimerSecondsWithName() },
  });
  // Code that reads the global store and components that get it from `render` must see the same
  // state.
  globalThis.inboxStore = store;
  const people = { [OUR_ID]: 'Jonas', [maren]: 'Maren', [emil]: 'Emil', [priya]: 'Priya' };
  const contacts = Object.entries(people).map(([id, profileName]) => ({ id, profileName }));
  // The conversation comes last and everything is added before it is opened, so its members can be
  // found by name from the first render on.
  for (const conversation of [...contacts, { id: ID, ...props }]) {
    const data = makeConversation(conversation);
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
  store.dispatch(
    openConversationExternal({
      ...{ conversationKey: ID, firstUnreadIdOnOpen: undefined },
      ...{ mostRecentMessageIdOnOpen: null, initialMessages: [] },
    }),
  );
  render(
    <>
      <ConversationHeaderWithDetails />
      <ProfileInfo sendMessage={() => {}} />
    </>,
    store,
  );
  const title = screen.getByRole('button', { name: /^Lake House/ });
  // `fireEvent.click` does not move the focus as a real click does. Without this line the panel
  // would have no element to give the focus back to.
  title.focus();
  fireEvent.click(title);
  return { store, title };
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * Pairs of a row's text and its mark, in the order shown. `getAllByRole` throws when there are no
 * rows, so tests for a closed list use `queryAllByRole` instead.
 */
const getMarks = () =>
  screen
    .getAllByRole('checkbox')
    .map(row => [row.textContent, row.getAttribute('aria-checked') === 'true']);

test('the panel has the focus until Escape gives it back', () => {
  const { title } = openPanel(group);
  const panel = screen.getByRole('complementary', { name: 'Group Info' });
  expect(document.activeElement).toBe(panel);
  // Now the body has the focus, as when the message editor lets go of it. The key below still has
  // the title as its target, which is neither the body nor inside the panel, so the panel must
  // stay. A check of the focused element instead of the target would close it.
  panel.blur();
  // The message editor gives the focus up before others hear of the key.
  fireEvent.keyDown(title, { key: 'Escape' });
  expect(panel.isConnected).toBe(true);
  // This time the target is the panel itself, which has no page to go back to and nothing to
  // cancel, so `onClose` is what remains.
  fireEvent.keyDown(panel, { key: 'Escape' });
  expect(screen.queryByRole('complementary')).toBeNull();
  expect(document.activeElement).toBe(title);
});

// Escape takes the first that exists of `onBack`, `onCancel` and `onClose`. From the media page it
// leads back to the open list, then it closes the list, and at last the panel.
test('Escape goes back by one step: whom one marked stays marked', () => {
  openPanel(group);
  const panel = screen.getByRole('complementary');
  const pressEscape = () => fireEvent.keyDown(panel, { key: 'Escape' });
  press('Remove Users');
  fireEvent.click(screen.getByText('Maren'));
  press('Media, docs');
  pressEscape();
  expect(getMarks()).toContainEqual(['Maren', true]);
  pressEscape();
  expect(screen.queryAllByRole('checkbox')).toEqual([]);
  // Closing the list by Escape has not cleared the marks: opened again, it still shows Maren as
  // marked.
  press('Remove Users');
  expect(getMarks()).toContainEqual(['Maren', true]);
  // The first press closes the list that was just opened again, the second the panel.
  pressEscape();
  pressEscape();
  expect(panel.isConnected).toBe(false);
});

const room = { type: 'group', isPublic: true, name: 'Lake House', subscriberCount: 412 } as const;
/**
 * Text content joins the label and its value without a space between them.
 */
const timer = 'Disappearing MessagesOFF';
const add = 'Add +';

// A row holds the properties and the buttons expected between `Close` and `Media, docs`, in the
// order of the page. An `aria-label` counts before the text. For a group that we left or were
// removed from, the notice itself is found as a button.
test.each<[string, Partial<ConversationModelProps>, string[]]>([
  ['a contact', { name: 'Lake House' }, ['Copy', timer]],
  ['a blocked contact', { name: 'Lake House', isBlocked: true }, ['Copy']],
  ['our own group', group, ['Edit Group', timer, 'Remove Users', add, 'Leave Group']],
  ['a group', { ...group, weAreAdmin: false }, ['Edit Group', timer, add, 'Leave Group']],
  ['a blocked group', { ...group, isBlocked: true }, ['Leave Group']],
  ['a group that we left', { ...group, left: true }, ['You have left the group.']],
  [
    'a group without us',
    { ...group, isKickedFromGroup: true },
    ['You were removed from the group.'],
  ],
  ['a room', room, ['Delete Messages']],
  [
    'a room that we moderate',
    { ...room, weAreAdmin: true },
    ['Edit Group', 'Add', 'Remove', 'Delete Messages'],
  ],
])('what can be done with %s', (_title, props, expected) => {
  openPanel(props);
  // The conversation's header has buttons too, so the search is confined to the panel.
  const buttons = within(screen.getByRole('complementary')).getAllByRole('button');
  expect(buttons.map(button => button.getAttribute('aria-label') ?? button.textContent)).toEqual([
    'Close',
    ...expected,
    'Media, docs',
  ]);
});

// When a choice is made or given up, the button that led to it may have been taken off the page
// meanwhile. The focus must land on its successor, or keyboard users would start again from the
// top.
test('whoever chooses by keyboard stays where it was', async () => {
  openPanel(group);
  const find = (name: string | RegExp) => screen.getByRole('button', { name });
  find(/^Disappearing Messages/).focus();
  await userEvent.keyboard('{Enter}');
  find('5 Min').focus();
  await userEvent.keyboard('{Enter}');
  // Five minutes reach the action as 5 × 60 = 300 seconds.
  expect(setDisappearingMessagesByConvoId).toHaveBeenCalledExactlyOnceWith(ID, 300);
  expect(document.activeElement).toBe(find(/^Disappearing Messages/));

  find('Edit Group').focus();
  await userEvent.keyboard('{Enter}{Escape}');
  expect(document.activeElement).toBe(find('Edit Group'));

  find('Add +').focus();
  // The first Enter opens the list and the focus moves to `Add`. The second presses that button
  // with nobody marked, which must leave the list open and the focus in place. A name given as a
  // string has to match in full, so `Add` does not find `Add +`.
  await userEvent.keyboard('{Enter}{Enter}');
  expect(document.activeElement).toBe(find('Add'));
  press('Cancel');
  expect(document.activeElement).toBe(find('Add +'));

  find('Media, docs').focus();
  await userEvent.keyboard('{Enter}');
  find('Back').focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(find('Media, docs'));
});

// U+3164 looks blank but counts as a letter, so `trim()` alone leaves it standing. The name must
// be refused all the same, with the field still open for the next try. Around a real name the
// spaces go: ` Boat House ` is saved as `Boat House`.
test('a group gets no empty name', () => {
  openPanel(group);
  const save = (name: string) => {
    fireEvent.change(screen.getByRole('textbox'), { target: { value: name } });
    press('Save');
  };
  press('Edit Group');
  save(' \u3164 ');
  screen.getByText('Please enter a group name');
  expect(renameSecretGroup).not.toHaveBeenCalled();
  save(' Boat House ');
  expect(renameSecretGroup).toHaveBeenCalledExactlyOnceWith(ID, 'Boat House');
  expect(screen.queryByRole('textbox')).toBeNull();
});

test('marked members are removed once that is confirmed, and nobody who came meanwhile', async () => {
  const { store } = openPanel(group);
  press('Remove Users');
  fireEvent.click(screen.getByText('Maren'));
  // Jonas is ourselves, the group's admin. A click on him brings a toast and no mark, as the list
  // further down confirms.
  fireEvent.click(screen.getByText('Jonas'));
  expect(getToastIds()).toEqual(['cannotRemoveCreatorFromGroup']);

  press('Cancel');
  expect(screen.queryAllByRole('checkbox')).toEqual([]);
  // Priya joins while the list is closed. Marks are expected to belong to ids, so her arrival
  // neither marks her nor unmarks Maren.
  const members = [...group.members, priya];
  act(() => void store.dispatch(conversationsChanged([makeConversation({ ...group, members })])));
  press('Remove Users');
  press('Media, docs');
  press('Back');
  // The admin stands first although Maren leads `members`. Maren's mark has outlived the cancel,
  // the change of members and the visit to the media page.
  expect(getMarks()).toEqual([
    ['JonasAdmin', false],
    ['Maren', true],
    ['Emil', false],
    ['Priya', false],
  ]);

  press('Remove');
  // Pressing the button only asks; the action may run after the confirmation and not before.
  expect(removeMembers).not.toHaveBeenCalled();
  await act(confirm);
  expect(removeMembers).toHaveBeenCalledExactlyOnceWith(ID, [maren]);
  press('Remove Users');
  // Once the removal is done the marks are gone. All four rows are still there because the mocked
  // action removed nobody.
  expect(getMarks().map(([, isMarked]) => isMarked)).toEqual([false, false, false, false]);
});

// An empty list of ids is a valid call here: with `zombies` in the group, the button must work
// though no row is marked.
test('an admin can shut out those who left by themselves, though nobody else is to go', async () => {
  openPanel({ ...group, zombies: [priya] });
  press('Remove Users');
  press('Remove');
  await act(confirm);
  expect(removeMembers).toHaveBeenLastCalledWith(ID, []);
});

test('a double click adds whom one marked, and leaves the list closed', async () => {
  const { store } = openPanel(group);
  // Priya is stored anew as an active contact with approval from both sides before the list is
  // opened.
  const known = { isApproved: true, didApproveMe: true, activeAt: 1 };
  const contact = makeConversation({ id: priya, profileName: 'Priya', ...known });
  act(() => void store.dispatch(conversationsChanged([contact])));
  press('Add +');
  fireEvent.click(screen.getByText('Priya'));
  // Two clicks arrive in a row. The second must neither invite Priya again nor open the list anew
  // through whatever button then stands in that place.
  await userEvent.dblClick(screen.getByRole('button', { name: 'Add' }));
  expect(inviteContacts).toHaveBeenCalledExactlyOnceWith(ID, [priya]);
  expect(screen.queryAllByRole('checkbox')).toEqual([]);
});

// `friend` is also the open conversation, so it is the receiver who gets blocked here, not a
// contact on the list. The panel is rendered by itself, without `ProfileInfo` around it.
test('contacts are shared with nobody who was blocked meanwhile', async () => {
  const store = createTestStore();
  const [friend, other] = [maren, emil].map(id =>
    makeConversation({ id, isPrivate: true, isApproved: true, activeAt: 1 }),
  ) as [ConversationModelProps, ConversationModelProps];
  for (const data of [friend, other]) {
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
  store.dispatch(
    openConversationExternal({
      ...{ conversationKey: maren, firstUnreadIdOnOpen: undefined },
      ...{ mostRecentMessageIdOnOpen: null, initialMessages: [] },
    }),
  );
  const sendMessage = vi.fn();
  render(<MivraContactListPanel sendMessage={sendMessage} />, store);
  fireEvent.click(screen.getAllByRole('checkbox')[0] as HTMLElement);
  const setBlocked = (isBlocked: boolean) =>
    act(() => void store.dispatch(conversationsChanged([{ ...friend, isBlocked }])));
  setBlocked(true);
  press('Send');
  expect(sendMessage).not.toHaveBeenCalled();
  setBlocked(false);
  // The tick was made once, before the block. That this press sends shows that the refused one
  // kept it.
  press('Send');
  expect(sendMessage).toHaveBeenCalledOnce();
});
