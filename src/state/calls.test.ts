/*
 * Runs lists of call actions through a test store and checks what the call state and its selectors
 * say afterwards. Each run starts from a new store, so no case sees the call of another. The table
 * pins which step may follow which, by the status that is left and by whether it rings. The other
 * tests cover the full screen flag and the selectors that join the call with the conversations.
 */
import { expect, test } from 'vitest';
import { makeConversation } from '../../tests/support/props';
import { createTestStore } from '../../tests/support/stage';
import {
  answerCall,
  callConnected,
  callReconnecting,
  endCall,
  getCallIsInFullScreen,
  getCallWithFocusedConvosIsConnected,
  getHasOngoingCall,
  getHasOngoingCallWithFocusedConvo,
  getIsCallRinging,
  incomingCall,
  setFullScreenCall,
  startingCallWith,
} from './calls';
import { conversationAdded, openConversationExternal } from './conversations';

const bob = { pubkey: 'bob' };
const eve = { pubkey: 'eve' };

/**
 * An incoming call must be answered before it can connect, so leaving out the middle action would
 * leave the status at 'incoming'.
 */
const talking = [incomingCall(bob), answerCall(bob), callConnected(bob)];

function runCall(actions: Parameters<ReturnType<typeof createTestStore>['dispatch']>[0][]) {
  const store = createTestStore();
  for (const action of actions) {
    store.dispatch(action);
  }
  return { store, isRinging: getIsCallRinging(store.getState()) };
}

// A refused action leaves the state as it was: after bob's call, eve's changes neither the status
// nor the partner, so that row still expects 'incoming'.
test.each([
  ['an incoming call rings', [incomingCall(bob)], 'incoming', true],
  ['another one waits in vain', [incomingCall(bob), incomingCall(eve)], 'incoming', true],
  ['nobody is called meanwhile', [incomingCall(bob), startingCallWith(eve)], 'incoming', true],
  ['an answer ends the ringing', [incomingCall(bob), answerCall(bob)], 'connecting', false],
  ['our call is not ours to answer', [startingCallWith(bob), answerCall(bob)], 'offering', true],
  ['our call gets through', [startingCallWith(bob), callConnected(bob)], 'ongoing', false],
  ['only who rings is connected', [incomingCall(bob), callConnected(bob)], 'incoming', true],
  ['a lost connection comes back', [...talking, callReconnecting(bob)], 'connecting', false],
  ['a call ends', [startingCallWith(bob), endCall()], undefined, false],
])('%s', (_, actions, status, isRinging) => {
  const result = runCall(actions);
  expect(result.isRinging).toBe(isRinging);
  // Without a status the && yields undefined, so the last row also demands that ongoingWith was
  // cleared.
  expect(result.store.getState().call).toMatchObject({
    ongoingCallStatus: status,
    ongoingWith: status && 'bob',
  });
});

test('full screen is for a call that stands, and outlives it until it is switched off', () => {
  const isFullAfter = (...actions: Parameters<typeof runCall>[0]) =>
    getCallIsInFullScreen(runCall(actions).store.getState());
  // The call is still 'offering' here, so the wish for full screen is stored as false.
  expect(isFullAfter(startingCallWith(bob), setFullScreenCall(true))).toBe(false);
  expect(isFullAfter(...talking, setFullScreenCall(true), endCall())).toBe(true);
  expect(isFullAfter(...talking, setFullScreenCall(true), setFullScreenCall(false))).toBe(false);
});

test('a call belongs to its conversation, wherever the user looks', () => {
  const { store } = runCall(talking);
  // The call runs, but bob has no conversation in the store yet, and the selector answers by that
  // conversation.
  expect(getHasOngoingCall(store.getState())).toBe(false);
  for (const id of ['bob', 'eve']) {
    store.dispatch(conversationAdded({ id, data: makeConversation({ id }) }));
  }
  const openedWith = (conversationKey: string) => {
    store.dispatch(
      openConversationExternal({
        conversationKey,
        firstUnreadIdOnOpen: undefined,
        mostRecentMessageIdOnOpen: null,
        initialMessages: [],
      }),
    );
    const state = store.getState();
    return [
      getHasOngoingCall(state),
      getCallWithFocusedConvosIsConnected(state),
      getHasOngoingCallWithFocusedConvo(state),
    ];
  };
  // With eve's conversation open only the third answer is false, as it alone compares the partner
  // with the open conversation.
  expect(openedWith('eve')).toEqual([true, true, false]);
  expect(openedWith('bob')).toEqual([true, true, true]);
});
