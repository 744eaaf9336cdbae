/** The choices for disappearing messages and how they are called. */

export interface TimerOption {
  readonly name: string;
  /** Seconds. */
  readonly value: number;
}

export const ExpirationTimerOptions = {
  getName(_seconds = 0): string {
    throw new Error('not built yet');
  },
  getAbbreviated(_seconds = 0): string {
    throw new Error('not built yet');
  },
  getTimerSecondsWithName(): TimerOption[] {
    throw new Error('not built yet');
  },
};
