/** Names in a sentence: "A, B, C & 2 others". */
import { joinNames } from './text-direction';

const LIMIT = 3;

export function readableList(items: readonly string[]): string {
  if (items.length <= 1) {
    return joinNames(items);
  }
  if (items.length <= LIMIT) {
    return `${joinNames(items.slice(0, -1))} & ${joinNames(items.slice(-1))}`;
  }
  const others = items.length - LIMIT;
  const counter = others === 1 ? 'readableListCounterSingular' : 'readableListCounterPlural';
  return `${joinNames(items.slice(0, LIMIT))} & ${others} ${i18n(counter)}`;
}
