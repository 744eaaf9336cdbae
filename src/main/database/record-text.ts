/** The text form of a stored record: plain JSON, nothing added and nothing converted on the way. */

export function objectToJSON(record: unknown): string {
  return JSON.stringify(record);
}

export function jsonToObject<T>(text: string): T {
  return JSON.parse(text) as T;
}
