/** Ends a choice over a closed set of values. Where the compiler knows the set, a forgotten value does not compile. */
export function missingCaseError(value: never): TypeError {
  return new TypeError(`Unhandled case: ${value}`);
}
