/** Makes the arguments of one log call the text that is stored. */
export function toLogText(args: readonly unknown[]): string {
  return args.map(toText).join(' ');
}

function toText(value: unknown): string {
  if (typeof value === 'string') {
    return value;
  }
  if (value instanceof Error) {
    // As JSON an error is an empty record.
    return value.stack ?? String(value);
  }
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
