/** Names in a sentence: "A, B, C & 2 others". */

export function readableList(items: readonly string[], conjunction = '&', limit = 3): string {
  if (items.length <= 1) {
    return items[0] ?? '';
  }
  if (items.length <= limit) {
    return `${items.slice(0, -1).join(', ')} ${conjunction} ${items.at(-1)}`;
  }
  const others = items.length - limit;
  const counter = others === 1 ? 'readableListCounterSingular' : 'readableListCounterPlural';
  return `${items.slice(0, limit).join(', ')} ${conjunction} ${others} ${i18n(counter)}`;
}
