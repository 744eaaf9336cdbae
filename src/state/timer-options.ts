/** How long messages can stay before they disappear. */

export interface TimerOption {
  readonly name: string;
  /** Seconds; 0 for ever. */
  readonly value: number;
}

export interface TimerOptionsState {
  readonly timerOptions: readonly TimerOption[];
}

/** The window starts with the list, and keeps it. */
export const timerOptionsReducer = (
  state: TimerOptionsState = { timerOptions: [] },
): TimerOptionsState => state;

export const getTimerOptions = (state: { readonly timerOptions: TimerOptionsState }) =>
  state.timerOptions;
