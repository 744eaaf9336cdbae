/** What clients send by name, read with a refusal for each value of another kind. */
import { withoutPrefix } from './keys';

export type Params = Readonly<Record<string, unknown>>;

/** 400 tells a client that its request was at fault, not the node. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    reason: string,
    readonly body = reason,
  ) {
    super(reason);
  }
}

export function parseRecord(text: string): Params {
  try {
    return recordIn({ request: JSON.parse(text) }, 'request');
  } catch {
    throw new Refusal(400, 'the request is not a JSON record');
  }
}

export function recordIn(params: Params, name: string): Params {
  const value = params[name];
  if (typeof value !== 'object' || value === null) {
    throw new Refusal(400, `"${name}" is not a record`);
  }
  return { ...value };
}

export function textIn(params: Params, name: string): string {
  const value = params[name];
  if (typeof value !== 'string') {
    throw new Refusal(400, `"${name}" is not a text`);
  }
  return value;
}

export function numberIn(params: Params, name: string): number {
  const value = params[name];
  if (!Number.isSafeInteger(value)) {
    throw new Refusal(400, `"${name}" is not a whole number`);
  }
  return Number(value);
}

/** Without the prefix that account ids have. */
export function idIn(params: Params, name: string): string {
  const id = withoutPrefix(textIn(params, name));
  if (!id) {
    throw new Refusal(400, `"${name}" is not an id`);
  }
  return id;
}

/** With the prefix, in one form. */
export function accountId(id: string): string {
  return `c7${idIn({ id }, 'id')}`;
}

export function base64In(params: Params, name: string): string {
  const value = textIn(params, name);
  if (!isBase64(value)) {
    throw new Refusal(400, `"${name}" is not base64, or empty`);
  }
  return value;
}

function isBase64(text: string): boolean {
  return text.length > 0 && text.length % 4 === 0 && /^[A-Za-z0-9+/]+={0,2}$/.test(text);
}
