/*
 * Drives whole stores by dispatched actions and reads the outcome from their state and selectors.
 * Several tests cover what no reducer does alone: one action about a conversation or message also
 * thins out search hits and the call history. Others follow the user's choices through a restart,
 * callbacks into a dialog, and staged files to the end of their URLs. Each test makes its own
 * store, so none depends on the order.
 */
import { persistStore } from 'redux-persist';
import { expect, test, vi } from 'vitest';
import { makeConversation, makeMessage } from '../../tests/support/props';
import { createTestStore } from '../../tests/support/stage';
import type { SearchHit } from '../data/message-record';
import { type CallHistoryEntry, getCallHistoryList, updateCallhistory } from './call-history';
import {
  conversationAdded,
  conversationReset,
  messageDeleted,
  messageExpired,
  messagesChanged,
} from './conversations';
import { updateConfirmModal } from './modals';
import {
  clearSearch,
  getSearchResults,
  isSearching,
  searchFinished,
  updateSearchTerm,
} from './search';
import {
  addStagedAttachmentsInConversation,
  getStagedAttachmentsForCurrentConversation,
  removeAllStagedAttachmentsInConversation,
  removeStagedAttachmentInConversation,
  type StagedAttachment,
} from './staged-attachments';
import { applyTheme } from './theme';
import { toggleAudioAutoplay, updateIsCurrentlyRecording } from './user-config';

test('the choices of the user outlive the window, and nothing else does', async () => {
  // Stands in for the browser's storage and outlives both starts, so the second store reads what
  // the first one wrote.
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
    removeItem: (key: string) => items.delete(key),
  });
  const start = async () => {
    const store = createTestStore();
    const persistor = persistStore(store);
    // Restoring is asynchronous. Before it is done, what the test dispatches or expects could
    // still be overlaid by stored values.
    await expect.poll(() => persistor.getState().bootstrapped).toBe(true);
    return { store, persistor };
  };
  const first = await start();
  first.store.dispatch(toggleAudioAutoplay());
  first.store.dispatch(updateIsCurrentlyRecording(true));
  first.store.dispatch(applyTheme('dark'));
  // Writing is put off and done in pieces; without the flush the map might not yet hold the
  // choices when the next store starts.
  await first.persistor.flush();
  // An older version did not know one of the fields.
  items.set('persist:root', items.get('persist:root')?.replace('multipleSelection', 'old') ?? '');
  const { store } = await start();
  // Three ways to a value: `audioAutoplay` comes from the storage, `multipleSelection` from the
  // initial state because its stored key was renamed, and `isCurrentlyRecording` was stored as
  // true but is reset on restoring.
  expect(store.getState().userConfig).toMatchObject({
    audioAutoplay: true,
    showRecoveryPhrasePrompt: true,
    multipleSelection: false,
    isCurrentlyRecording: false,
  });
  // Only `userConfig` is stored, so the 'dark' of the first store is lost and the second has its
  // initial theme.
  expect(store.getState().theme).toBe('light');
  vi.unstubAllGlobals();
});

test('a dialog gets its callbacks as they are', () => {
  const store = createTestStore();
  const onClickOk = vi.fn();
  store.dispatch(updateConfirmModal({ title: 'Leave?', onClickOk }));
  // `toBe` asks for the very same function: a copy or a wrapper would fail.
  expect(store.getState().modals.confirmModal?.onClickOk).toBe(onClickOk);
  store.dispatch(updateConfirmModal(null));
  expect(store.getState().modals.confirmModal).toBeNull();
});

test('only what was found for the text in the search box is shown', () => {
  const store = createTestStore();
  const found = { contactsAndGroups: ['a', 'never active', 'gone'], messages: [] };
  // 'gone' is found below but never added here, so the lookup has no entry for it.
  for (const [id, activeAt] of [
    ['a', 1],
    ['never active', 0],
  ] as const) {
    store.dispatch(conversationAdded({ id, data: makeConversation({ id, activeAt }) }));
  }
  store.dispatch(updateSearchTerm(' a '));
  expect(isSearching(store.getState())).toBe(false);
  store.dispatch(updateSearchTerm('ab'));
  expect(isSearching(store.getState())).toBe(true);
  // A late answer for 'a' while the box already says 'ab': the reducer must ignore it.
  store.dispatch(searchFinished({ query: 'a', ...found }));
  expect(getSearchResults(store.getState()).contactsAndGroups).toEqual([]);
  store.dispatch(searchFinished({ query: 'ab', ...found }));
  // 'never active' drops out for its `activeAt` of 0, 'gone' for its missing conversation.
  expect(getSearchResults(store.getState()).contactsAndGroups.map(({ id }) => id)).toEqual(['a']);
  store.dispatch(clearSearch());
  expect(getSearchResults(store.getState())).toEqual({
    contactsAndGroups: [],
    messages: [],
    searchTerm: '',
  });
});

test('what is deleted is found no more', () => {
  const store = createTestStore();
  // Only the two fields by which the reducer decides what to remove; the cast below covers the
  // rest.
  const messages = ['one', 'two', 'three', 'four', 'five'].map(id => ({ id, conversationId: 'a' }));
  store.dispatch(updateSearchTerm('ab'));
  store.dispatch(
    searchFinished({ query: 'ab', contactsAndGroups: [], messages: messages as SearchHit[] }),
  );
  const found = () => getSearchResults(store.getState()).messages.map(({ id }) => id);
  store.dispatch(messageDeleted({ conversationKey: 'a', messageId: 'two' }));
  store.dispatch(messageExpired({ conversationKey: 'a', messageId: 'three' }));
  // Both messages changed, but only 'five' is marked as deleted, so 'four' must stay.
  store.dispatch(
    messagesChanged([
      makeMessage({ id: 'four', convoId: 'a' }),
      makeMessage({ id: 'five', convoId: 'a', isDeleted: true }),
    ]),
  );
  // All hits belong to 'a', so resetting another conversation takes none of them.
  store.dispatch(conversationReset('b'));
  expect(found()).toEqual(['one', 'four']);
  store.dispatch(conversationReset('a'));
  expect(found()).toEqual([]);
});

test('calls leave the list with their contact, and with their notice in the chat', () => {
  const store = createTestStore();
  // The first time is also the time of the entry, and each call gets a message id made from its
  // own: 4 gives 'at 4'.
  const makeEntry = (conversationId: string, ...times: number[]) =>
    ({
      conversationId,
      received_at: times[0],
      call_details: times.map(timeStamp => ({ timeStamp, messageId: `at ${timeStamp}` })),
    }) as CallHistoryEntry;
  store.dispatch(updateCallhistory([makeEntry('a', 5), makeEntry('b', 4, 3), makeEntry('b', 2)]));
  store.dispatch(conversationReset('a'));
  store.dispatch(messageDeleted({ conversationKey: 'b', messageId: 'at 4' }));
  store.dispatch(messageExpired({ conversationKey: 'b', messageId: 'at 2' }));
  // Entry 'a' went with its conversation, and the entry with only 'at 2' went with its last call.
  // The one with 4 and 3 lost 'at 4' and now has the time 3, that of the call left.
  expect(getCallHistoryList(store.getState())).toEqual([makeEntry('b', 3)]);
});

test('staged files have names of their own, a voice note comes alone, and their URLs end with them', () => {
  const revoked: string[] = [];
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation(url => revoked.push(url));
  const store = createTestStore();
  const add = (...files: Partial<StagedAttachment>[]) =>
    store.dispatch(
      addStagedAttachmentsInConversation({
        conversationKey: 'a',
        newAttachments: files as StagedAttachment[],
      }),
    );
  const staged = () => store.getState().stagedAttachments.stagedAttachments;
  const picture = { fileName: 'picture', url: 'blob:1', videoUrl: 'blob:2' };
  add(picture, { fileName: 'picture', url: 'blob:3' }, { fileName: 'film', url: '' });
  // Files are staged already, so the voice note is refused, and 'other' with it.
  add({ fileName: 'voice', isVoiceMessage: true }, { fileName: 'other' });
  expect(staged()).toEqual({ a: [picture, { fileName: 'film', url: '' }] });
  // Files wait in 'a', but no conversation is selected.
  expect(getStagedAttachmentsForCurrentConversation(store.getState())).toBeUndefined();
  const remove = (filename: string) =>
    store.dispatch(removeStagedAttachmentInConversation({ conversationKey: 'a', filename }));
  // Must remove nothing, in particular not the last file, 'film'.
  remove('unknown');
  remove('picture');
  expect(revoked).toEqual(['blob:1', 'blob:2']);
  remove('film');
  // Taking out the last file leaves an empty list; removing all at once, further down, deletes the
  // key.
  expect(staged()).toEqual({ a: [] });
  add(picture, { fileName: 'film', url: 'blob:3' });
  store.dispatch(removeAllStagedAttachmentsInConversation({ conversationKey: 'a' }));
  expect(staged()).toEqual({});
  // The first two are from the single removal above, the other three from removing all, in the
  // order of the files with the preview before the video.
  expect(revoked).toEqual(['blob:1', 'blob:2', 'blob:1', 'blob:2', 'blob:3']);
});
