/*
 * Tests both directions of shared contacts: choosing people to send, and viewing those that came
 * with a message. The setup before each test fills a fresh store with three contacts, opens the
 * chat with Maren and renders `ProfileInfo` with nothing chosen yet. A test then dispatches the
 * action that opens its panel, inside `act` because the components are already mounted. Results
 * are read from the `sendMessage` mock, the store's question and the mocked opening of a
 * conversation.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { makeConversation } from '../../../../tests/support/props';
import { render } from '../../../../tests/support/render';
import { createTestStore } from '../../../../tests/support/stage';
import { openConversationWithMessages } from '../../../messaging/conversations/open-conversation';
import {
  conversationAdded,
  conversationRemoved,
  openConversationExternal,
  openShareContact,
  updateViewContactPanel,
} from '../../../state/conversations';
import type { MivraStore } from '../../../state/store';
import type { SendMessage } from '../../composer/send-draft';
import { ProfileInfo } from './ProfileInfo';

vi.mock('../../../messaging/conversations/open-conversation');
vi.mock('../../../messaging/receiving/meet-account');
vi.mock('../../../messaging/conversations/controller', () => ({
  getConversationController: () => ({ get: () => undefined }),
}));

/**
 * Shared by the tests of this file, so its calls have to be cleared before each of them.
 */
const sendMessage = vi.fn<SendMessage>();
const [maren, emil, nobody] = ['a', 'b', 'c'].map(digit => `c7${digit.repeat(64)}`) as [
  string,
  string,
  string,
];
let store: MivraStore;

beforeEach(() => {
  vi.clearAllMocks();
  store = createTestStore();
  globalThis.inboxStore = store;
  const known = { activeAt: 1, isApproved: true, didApproveMe: true };
  // Emil is blocked and can be shared nevertheless; the third contact has no profile name, so the
  // id has to stand in for it.
  for (const props of [
    { id: maren, profileName: 'Maren' },
    { id: emil, profileName: 'Emil', isBlocked: true },
    { id: nobody },
  ]) {
    const data = makeConversation({ ...known, ...props });
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
  store.dispatch(
    openConversationExternal({
      ...{ conversationKey: maren, firstUnreadIdOnOpen: undefined },
      ...{ mostRecentMessageIdOnOpen: null, initialMessages: [] },
    }),
  );
  render(<ProfileInfo sendMessage={sendMessage} />, store);
});

const press = (name: RegExp | string) => fireEvent.click(screen.getByRole('button', { name }));
const tick = (name: RegExp) => fireEvent.click(screen.getByRole('checkbox', { name }));

// The ticks are made under changing searches: Maren is ticked while Emil is filtered out, and the
// order must still be Emil, Maren, `nobody`. The search ignores case, as `mAR` finds Maren.
// Addresses and names go out as two JSON lists in which equal positions belong together.
test('contacts go out in the order in which they were ticked, hidden ones too', () => {
  act(() => void store.dispatch(openShareContact()));
  // Nobody is ticked yet, so this press must send nothing and leave the panel open.
  press('Send');
  const search = screen.getByRole('textbox', { name: 'Search People' });
  tick(/Emil/);
  fireEvent.change(search, { target: { value: 'mAR' } });
  expect(screen.getAllByRole('checkbox')).toHaveLength(1);
  tick(/Maren/);
  fireEvent.change(search, { target: { value: 'x' } });
  screen.getByText('No Contact Found!');
  press('Clear search');
  // A contact without a name is listed under a label that begins with a bracket.
  tick(/^\(/);
  expect(sendMessage).not.toHaveBeenCalled();

  press('Send');
  expect(sendMessage).toHaveBeenCalledExactlyOnceWith(
    maren,
    {
      body: '',
      quote: undefined,
      sharedContact: {
        address: JSON.stringify([emil, maren, nobody]),
        name: JSON.stringify(['Emil', 'Maren', nobody]),
      },
    },
    expect.any(Function),
  );
  // The mock never calls the function it was given, so the panel closes without waiting for it.
  expect(screen.queryByRole('complementary')).toBeNull();
});

test('who was deleted since they were ticked is left out', () => {
  act(() => void store.dispatch(openShareContact()));
  tick(/Emil/);
  tick(/Maren/);
  // Emil is deleted after the tick, so the ticked ids must be checked against the store when
  // sending. His name has to go with his address, or the two lists would no longer match.
  act(() => void store.dispatch(conversationRemoved(emil)));
  press('Send');
  const sharedContact = { address: JSON.stringify([maren]), name: JSON.stringify(['Maren']) };
  expect(sendMessage.mock.calls[0]?.[1]).toMatchObject({ sharedContact });
});

test.each([true, false])('a chat begins with an account only (received: %s)', async isIncoming => {
  // Only the first is an account's id. `constructor` is a property that plain objects inherit, so
  // a careless lookup by key would find something, and the last has one character too many. All
  // three are listed, but `press` throws unless there is exactly one `Message` button.
  const addresses = [emil, 'constructor', `${emil}0`];
  act(() => void store.dispatch(updateViewContactPanel({ isIncoming, names: ['E'], addresses })));
  expect(screen.getAllByRole('listitem')).toHaveLength(3);
  press('Message');
  const question = store.getState().modals.confirmModal;
  expect(question?.title).toBe(isIncoming ? 'Start chat now?' : undefined);
  // A received contact brings a question that has to be answered; for one that we sent no title is
  // expected, and the optional calls let the same line serve both. Opening may come later, hence
  // the polling.
  await question?.onClickOk?.();
  await expect.poll(() => openConversationWithMessages).toHaveBeenCalledOnce();
  expect(openConversationWithMessages).toHaveBeenCalledWith({ conversationKey: emil });
});
