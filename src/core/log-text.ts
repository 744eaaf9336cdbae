/** Makes the arguments of one log call the one text that is stored: redacted, bounded, and whatever they are. */
import { redactAll } from './redact';

const MAX_LENGTH = 20_000;

export function toLogText(args: readonly unknown[]): string {
  // Cut last: nobody would recognise half an id.
  const text = redactAll(args.map(toText).join(' '));
  const excess = text.length - MAX_LENGTH;
  return excess > 0 ? `${text.slice(0, MAX_LENGTH)}... (${excess} more characters)` : text;
}

function toText(value: unknown): string {
  if (typeof value === 'string') {
    return value;
  }
  try {
    const readable = toReadable(value);
    return typeof readable === 'string'
      ? readable
      : (JSON.stringify(value, readMember) ?? String(value));
  } catch {
    // A record that holds itself, or one that fails when it is read.
    return Object.prototype.toString.call(value);
  }
}

/** JSON asks for a value's own form before it asks us, so we look at the value itself. */
function readMember(this: Record<string, unknown>, key: string, jsonForm: unknown): unknown {
  const readable = toReadable(this[key]);
  return readable === this[key] ? jsonForm : readable;
}

/** JSON has no bigints, and shows errors as empty records. Of bytes we tell only how many: they may be a key. */
function toReadable(value: unknown): unknown {
  if (value instanceof Error) {
    return value.stack ?? String(value);
  }
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
    return `[${value.byteLength} bytes]`;
  }
  return typeof value === 'bigint' ? String(value) : value;
}
