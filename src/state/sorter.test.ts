/*
 * Holds the sorter to the result of a plain filter and sort, through 300 rounds of changes to one
 * list, and bounds the comparisons after one place changed. The random numbers come from a fixed
 * seed, so a failure repeats in the next run.
 */
import { expect, test, vi } from 'vitest';
import { createSorter } from './sorter';

interface Item {
  readonly rank: number;
}

const compare = (left: Item, right: Item) => left.rank - right.rank;

/**
 * Leaves out multiples of 7, so changes also hit items that the sorted list never had.
 */
const isKept = ({ rank }: Item) => rank % 7 > 0;

/** The same numbers in every run. */
function createRandom(): (limit: number) => number {
  let seed = 1;
  return limit => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % limit;
  };
}

test('after any change the order is as if all had been sorted anew', () => {
  const random = createRandom();
  const makeItem = () => ({ rank: random(1_000_000) });
  const sort = createSorter(isKept);
  let items = Array.from({ length: 100 }, makeItem);
  for (let round = 0; round < 300; round += 1) {
    const removed = random(10) === 0 ? random(items.length) : undefined;
    // Copies the list even when nothing is removed. The changes below must not write into the
    // array that the sorter remembers for comparison.
    items = items.filter((_, index) => index !== removed);
    // From 0 to 39 changes: on both sides of the limit of 30 up to which the sorter moves single
    // items.
    for (let changes = random(40); changes > 0; changes -= 1) {
      // Beyond the end it is a new one.
      items[random(items.length + 1)] = makeItem();
    }
    expect(sort(items, compare)).toEqual(items.filter(isKept).sort(compare));
  }
  const descending = (left: Item, right: Item) => right.rank - left.rank;
  expect(sort(items, descending)).toEqual(items.filter(isKept).sort(descending));
});

test('one change among a thousand takes a few comparisons', () => {
  const sort = createSorter(isKept);
  const countedCompare = vi.fn(compare);
  const items = Array.from({ length: 1000 }, (_, rank) => ({ rank }));
  sort(items, countedCompare);
  countedCompare.mockClear();
  sort(items.with(700, { rank: -1 }), countedCompare);
  expect(countedCompare.mock.calls.length).toBeLessThan(12);
});
