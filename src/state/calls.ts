/** The one call that this window can have. */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { log } from '../core/log';
import type { ConversationModelProps } from './conversation-props';
import {
  getConversationLookup,
  getSelectedConversationKey,
  type WithConversations,
} from './conversations';

/** It rings here; we ring there; it was answered or lost its connection; we talk. */
export type CallStatus = 'incoming' | 'offering' | 'connecting' | 'ongoing';

export interface CallState {
  /** The other one's account id. */
  ongoingWith?: string;
  /**
   * Absent while there is no call. The reducers set it together with ongoingWith and clear both
   * together, and the later steps of a call change the status alone.
   */
  ongoingCallStatus?: CallStatus;
  callIsInFullScreen: boolean;
}

export const initialCallState: CallState = {
  ongoingWith: undefined,
  ongoingCallStatus: undefined,
  callIsInFullScreen: false,
};

type PeerAction = PayloadAction<{ readonly pubkey: string }>;

const callSlice = createSlice({
  name: 'call',
  initialState: initialCallState,
  reducers: {
    // Another account is refused while a call is there, so the first caller keeps the place. The
    // same account passes, and its call is set to 'incoming' again.
    incomingCall(state, { payload: { pubkey } }: PeerAction) {
      if (state.ongoingWith && state.ongoingWith !== pubkey) {
        log.warn(`Got an incoming call action for ${pubkey} but we are already in a call.`);
        return;
      }
      state.ongoingWith = pubkey;
      state.ongoingCallStatus = 'incoming';
    },
    // Needs a state without partner and without status; either one alone is enough to refuse. It
    // starts outside full screen, because endCall may have left the flag on from the call before.
    startingCallWith(state, { payload: { pubkey } }: PeerAction) {
      if (state.ongoingWith) {
        log.warn('cannot start a call with an ongoing call already: ongoingWith');
        return;
      }
      if (state.ongoingCallStatus) {
        log.warn('cannot start a call with an ongoing call already: ongoingCallStatus');
        return;
      }
      state.ongoingWith = pubkey;
      state.ongoingCallStatus = 'offering';
      state.callIsInFullScreen = false;
    },
    answerCall(state, { payload: { pubkey } }: PeerAction) {
      // Only a call that came in can be answered, and only that of the same account. With our own
      // call to bob the status is 'offering', so answerCall(bob) changes nothing.
      if (state.ongoingWith !== pubkey || state.ongoingCallStatus !== 'incoming') {
        log.info('cannot answer a call we are not displaying a dialog with');
        return;
      }
      state.ongoingCallStatus = 'connecting';
      state.callIsInFullScreen = false;
    },
    callConnected(state, { payload: { pubkey } }: PeerAction) {
      if (state.ongoingWith !== pubkey) {
        log.info('cannot answer a call we did not start or receive first');
        return;
      }
      // Two ways lead here: we answered, which gave 'connecting', or the other one took our call,
      // which is still 'offering'. From 'incoming' it is refused, since nobody has answered yet.
      if (state.ongoingCallStatus !== 'connecting' && state.ongoingCallStatus !== 'offering') {
        log.info(
          'cannot answer a call we are not connecting (and so answered) to or offering a call',
        );
        return;
      }
      state.ongoingCallStatus = 'ongoing';
      state.callIsInFullScreen = false;
    },
    // Goes one step back, from 'ongoing' to 'connecting', so that callConnected accepts the call
    // again once the connection returns. The full screen flag stays as it is here, but that later
    // callConnected turns it off.
    callReconnecting(state, { payload: { pubkey } }: PeerAction) {
      if (state.ongoingWith !== pubkey) {
        log.info('cannot reconnect a call we did not start or receive first');
        return;
      }
      if (state.ongoingCallStatus !== 'ongoing') {
        log.info('cannot reconnect a call we are not ongoing');
        return;
      }
      state.ongoingCallStatus = 'connecting';
    },
    /** Full screen ends on its own, with `setFullScreenCall`. */
    endCall(state) {
      // Both have to go: startingCallWith refuses as long as either is set, and a partner left
      // behind would also keep out incoming calls of others.
      state.ongoingCallStatus = undefined;
      state.ongoingWith = undefined;
    },
    setFullScreenCall(state, { payload }: PayloadAction<boolean>) {
      // Switching on works only during an 'ongoing' call; at any other status true is stored as
      // false. Switching off works at any time, also after endCall, when no call is left to check.
      state.callIsInFullScreen =
        payload && Boolean(state.ongoingWith) && state.ongoingCallStatus === 'ongoing';
    },
  },
});

export const callReducer = callSlice.reducer;

export const {
  incomingCall,
  startingCallWith,
  answerCall,
  callConnected,
  callReconnecting,
  endCall,
  setFullScreenCall,
} = callSlice.actions;

/**
 * The selectors ask for no more than this part of the state, so they take any state that has it.
 */
interface WithCall {
  readonly call: CallState;
}

/**
 * Gives the account id rather than a yes or no, so that one check serves both this and
 * getHasIncomingCall.
 */
export const getHasIncomingCallFrom = ({ call }: WithCall): string | undefined =>
  call.ongoingCallStatus === 'incoming' ? call.ongoingWith : undefined;

/** Both sides hear the tone until somebody answers. */
export const getIsCallRinging = ({ call }: WithCall) =>
  call.ongoingCallStatus === 'incoming' || call.ongoingCallStatus === 'offering';

export const getHasIncomingCall = (state: WithCall) => Boolean(getHasIncomingCallFrom(state));

/** The conversation with the one we call or talk to. */
function getHasOngoingCallWith(
  state: WithCall & WithConversations,
): ConversationModelProps | undefined {
  const { ongoingWith, ongoingCallStatus } = state.call;
  // A call that came in counts only once it is answered. The result is also undefined when the
  // lookup holds no conversation for the partner, so the selectors built on this say no although
  // the call state is set.
  return ongoingWith && ongoingCallStatus && ongoingCallStatus !== 'incoming'
    ? getConversationLookup(state)[ongoingWith]
    : undefined;
}

export const getHasOngoingCall = (state: WithCall & WithConversations) =>
  Boolean(getHasOngoingCallWith(state));

/** No call rings or runs. */
export const getCanCall = (state: WithCall & WithConversations) =>
  !getHasIncomingCall(state) && !getHasOngoingCall(state);

export const getHasOngoingCallWithPubkey = (state: WithCall & WithConversations) =>
  getHasOngoingCallWith(state)?.id;

/**
 * The first check matters when there is neither a call nor an open conversation: both keys may
 * then be undefined, and comparing them alone would report a match.
 */
export function getHasOngoingCallWithFocusedConvo(state: WithCall & WithConversations): boolean {
  const pubkey = getHasOngoingCallWithPubkey(state);
  return Boolean(pubkey) && pubkey === getSelectedConversationKey(state);
}

/**
 * Makes one selector for each status. They look at the call alone and never at which conversation
 * is open: a connected call with bob answers true while eve's conversation is on the screen.
 */
const hasStatus =
  (status: CallStatus) =>
  ({ call }: WithCall) =>
    Boolean(call.ongoingWith) && call.ongoingCallStatus === status;

export const getCallWithFocusedConvoIsOffering = hasStatus('offering');
export const getCallWithFocusedConvosIsConnecting = hasStatus('connecting');
export const getCallWithFocusedConvosIsConnected = hasStatus('ongoing');

/**
 * The flag as stored. It can still be true after the call has ended, so it does not tell that a
 * call runs.
 */
export const getCallIsInFullScreen = (state: WithCall) => state.call.callIsInFullScreen;
