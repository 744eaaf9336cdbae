/** How long messages can stay before they disappear. */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface TimerOption {
  readonly name: string;
  /** Seconds; 0 for ever. */
  readonly value: number;
}

export interface TimerOptionsState {
  readonly timerOptions: readonly TimerOption[];
}

const initialState: TimerOptionsState = { timerOptions: [] };

const timerOptionsSlice = createSlice({
  name: 'timerOptions',
  initialState,
  reducers: {
    updateTimerOptions: (_, { payload }: PayloadAction<readonly TimerOption[]>) => ({
      timerOptions: payload,
    }),
  },
});

export const timerOptionsReducer = timerOptionsSlice.reducer;
export const { updateTimerOptions } = timerOptionsSlice.actions;

export const getTimerOptions = (state: { readonly timerOptions: TimerOptionsState }) =>
  state.timerOptions;
