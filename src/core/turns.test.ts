/*
 * Plays out who gets the next place, on a fake clock that moves only when a test moves it. Short
 * texts name the things that wait, and the order in which they began is compared. Most cases run a
 * single place by hand; the last test lets the queue start its tasks itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleepFor } from './promises';
import { createTurns, fewInTurn } from './turns';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The mark at the end is no part of the person: `a~` is a with a long turn, and `m/2` is writer 2,
 * for whom m answers.
 */
function read(name: string) {
  const [person = '', writer = person] = name.replace(/\W$/, '').split('/');
  return { name, source: { person, writer, isAwaited: name.endsWith('!') } };
}

/** Tells who has the one place, in this order. Those behind the bar come during the third turn. */
function takeTurns(names: string, turns = createTurns()): string {
  const [waiting = [], late = []] = names.split(' | ').map(part => part.split(' ').map(read));
  const order: string[] = [];
  for (let next = turns.chooseNext(waiting); next; next = turns.chooseNext(waiting)) {
    waiting.splice(waiting.indexOf(next), 1);
    const endTurn = turns.begin(next.source);
    vi.advanceTimersByTime(next.name.endsWith('~') ? 30 : 10);
    endTurn();
    if (order.push(next.name) === 3) {
      waiting.push(...late);
    }
  }
  return order.join(' ');
}

test.each([
  ['whoever sends much waits alone', 'a a a a b c', 'a b c a a a'],
  ['a newcomer is next, but has saved up nothing', 'a a a a a | b b', 'a a a b a b a'],
  [
    'one person has one share in any number of groups',
    'm/1 m/1 m/2 m/3 b b',
    'm/1 b m/2 b m/3 m/1',
  ],
  ['what takes long counts for more', 'a~ a~ b b b b', 'a~ b b b a~ b'],
  ['what the user asks for comes first, on nobody’s account', 'b a b a! a!', 'a! a! b a b'],
])('%s', (_rule, names, order) => expect(takeTurns(names)).toBe(order));

test('nobody waits later for a long turn that kept nobody waiting', () => {
  const turns = createTurns();
  // Leaves a with 31 ms. Without the pause that clears it, b would go first three times, at 0, 11
  // and 22.
  takeTurns('a~', turns);
  vi.advanceTimersByTime(5000);
  expect(takeTurns('b b b a', turns)).toBe('b a b b');
});

test('somebody alone may have all places, and holds up nobody else', () => {
  const inTurn = fewInTurn(3);
  const begun: string[] = [];
  // No turn ends here. The fourth a fails at 3 < 3, the third b at 2 < 3 - 3/2. `a!` has another
  // owner and passes at 0 < 3 - 5/2, but c fails at 0 < 3 - 6/2.
  for (const name of ['a', 'a', 'a', 'a', 'b', 'b', 'b', 'a!', 'c']) {
    inTurn(read(name).source, async () => {
      begun.push(name);
      await sleepFor(1000);
    });
  }
  expect(begun.join(' ')).toBe('a a a b b a!');
});
