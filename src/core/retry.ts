/** The retry routine with exponential back-off that every network loop runs through. */
import { log } from './log';
import { sleepFor } from './promises';

/** Ends a retry loop at once; its caller gets a plain error with the same text. */
export class AbortRetryError extends Error {
  override readonly name = 'AbortRetryError';
}

export interface RetryOptions {
  /** Attempts after the first one. */
  readonly retries: number;
  readonly minTimeoutMs: number;
  readonly factor?: number;
  readonly maxTimeoutMs?: number;
  /** Told of every failed attempt that does not end the loop; the attempt number counts from 1. */
  readonly onFailedAttempt?: (error: Error, attempt: number, retriesLeft: number) => void;
}

export async function retry<T>(
  attempt: () => Promise<T>,
  {
    retries,
    minTimeoutMs,
    factor = 2,
    maxTimeoutMs = Number.POSITIVE_INFINITY,
    onFailedAttempt,
  }: RetryOptions,
): Promise<T> {
  const errors: Error[] = [];
  for (let attemptNumber = 1; ; attemptNumber += 1) {
    try {
      return await attempt();
    } catch (thrown) {
      if (thrown instanceof AbortRetryError) {
        throw new Error(thrown.message, { cause: thrown });
      }
      const error = thrown instanceof Error ? thrown : new Error(String(thrown));
      errors.push(error);
      const retriesLeft = retries + 1 - attemptNumber;
      onFailedAttempt?.(error, attemptNumber, retriesLeft);
      if (retriesLeft === 0) {
        throw mostFrequent(errors);
      }
      await sleepFor(Math.min(minTimeoutMs * factor ** (attemptNumber - 1), maxTimeoutMs));
    }
  }
}

/** What most loops do on a failed attempt. */
export function logFailedAttempt(operation: string): RetryOptions['onFailedAttempt'] {
  return ({ message }, attempt, retriesLeft) =>
    log.warn(`${operation} attempt #${attempt} failed. ${retriesLeft} retries left...`, message);
}

/** The error whose text occurred most often, the later one on a tie. */
function mostFrequent(errors: readonly Error[]): Error {
  const counts = new Map<string, number>();
  let result = errors[0] as Error;
  for (const error of errors) {
    const count = (counts.get(error.message) ?? 0) + 1;
    counts.set(error.message, count);
    if (count >= (counts.get(result.message) ?? 0)) {
      result = error;
    }
  }
  return result;
}
