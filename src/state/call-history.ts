/** The calls of the past, newest first. */
import { createSlice, isAnyOf, original, type PayloadAction } from '@reduxjs/toolkit';
import type { CallNotificationType, MessageDirection } from '../data/message-record';
import { conversationReset, messageDeleted, messageExpired } from './conversations';

/** Calls of one kind with one contact, one after another on one day. */
export interface CallHistoryEntry {
  readonly callNotificationType: CallNotificationType;
  readonly conversationId: string;
  /** Of the newest call, as is the time. */
  readonly direction: MessageDirection;
  readonly received_at: number;
  /** Newest first. */
  readonly call_details: CallDetails[];
}

export interface CallDetails {
  readonly timeStamp: number;
  readonly messageId: string;
}

export interface CallHistoryState {
  callHistoryList: CallHistoryEntry[];
}

export const initialCallHistoryState: CallHistoryState = { callHistoryList: [] };

const callHistorySlice = createSlice({
  name: 'callHistory',
  initialState: initialCallHistoryState,
  reducers: {
    updateCallhistory(state, { payload }: PayloadAction<CallHistoryEntry[]>) {
      state.callHistoryList = payload;
    },
  },
  extraReducers: builder =>
    builder
      .addCase(conversationReset, (state, { payload: id }) => {
        state.callHistoryList = state.callHistoryList.filter(
          ({ conversationId }) => conversationId !== id,
        );
      })
      .addMatcher(isAnyOf(messageDeleted, messageExpired), (state, { payload: { messageId } }) => {
        const entries = original(state)?.callHistoryList ?? [];
        const index = entries.findIndex(({ call_details }) =>
          call_details.some(call => call.messageId === messageId),
        );
        const entry = entries[index];
        if (entry) {
          state.callHistoryList.splice(index, 1, ...withoutCall(entry, messageId));
        }
      }),
});

/** An entry leads to the notice of its newest call. Nothing is left of one whose only notice is gone. */
function withoutCall(entry: CallHistoryEntry, goneId: string): CallHistoryEntry[] {
  const call_details = entry.call_details.filter(({ messageId }) => messageId !== goneId);
  const [newest] = call_details;
  return newest ? [{ ...entry, call_details, received_at: newest.timeStamp }] : [];
}

export const callHistoryReducer = callHistorySlice.reducer;
export const { updateCallhistory } = callHistorySlice.actions;

interface WithCallHistory {
  readonly callHistory: CallHistoryState;
}

export const getCallHistoryList = (state: WithCallHistory) => state.callHistory.callHistoryList;
