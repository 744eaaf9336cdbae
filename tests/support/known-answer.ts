/** What the files of known answers have in common. */
import { expect } from 'vitest';

/** The text that a failure must have, or true where any failure will do. */
export type ExpectedError = string | true;

/** Checks the operation's result, or its failure when the case has an error. */
export async function expectOutcome<T>(
  operation: () => T | Promise<T>,
  { result, error }: { result?: T; error?: ExpectedError },
): Promise<void> {
  const outcome = Promise.resolve().then(operation);
  if (error === undefined) {
    expect(await outcome).toEqual(result);
  } else if (error === true) {
    await expect(outcome).rejects.toThrow();
  } else {
    await expect(outcome).rejects.toMatchObject({ message: error });
  }
}

type Operation = (testCase: never) => unknown;

/** Runs each case by the operation that it names. */
export function byOperation(operations: Readonly<Record<string, Operation>>) {
  return (testCase: { op: string }) => (operations[testCase.op] as Operation)(testCase as never);
}
