/** Keeps a long list in order. When a few items have changed since the last time, only they move. */

type Compare<T> = (left: T, right: T) => number;

/** With more changes, sorting all of it is as quick. */
const FEW = 30;

/** The list has only the items to keep. One changes when another object stands in its place among the `items`. */
export function createSorter<T>(
  keep: (item: T) => boolean,
): (items: readonly T[], compare: Compare<T>) => readonly T[] {
  let lastItems: readonly T[] = [];
  let lastCompare: Compare<T> | undefined;
  let sorted: readonly T[] = [];
  return (items, compare) => {
    const places = findChanges(lastItems, items);
    sorted =
      compare === lastCompare && places.length <= FEW
        ? moveItems(
            sorted,
            pick(lastItems, places).filter(keep),
            pick(items, places).filter(keep),
            compare,
          )
        : items.filter(keep).sort(compare);
    lastItems = items;
    lastCompare = compare;
    return sorted;
  };
}

const pick = <T>(items: readonly T[], places: readonly number[]): T[] =>
  places.flatMap(place => items[place] ?? []);

/** Stops once there are more than a few. */
function findChanges<T>(before: readonly T[], after: readonly T[]): number[] {
  const length = Math.max(before.length, after.length);
  const places: number[] = [];
  for (let place = 0; place < length && places.length <= FEW; place += 1) {
    if (before[place] !== after[place]) {
      places.push(place);
    }
  }
  return places;
}

function moveItems<T>(
  sorted: readonly T[],
  gone: readonly T[],
  come: readonly T[],
  compare: Compare<T>,
): readonly T[] {
  const moved = [...sorted];
  for (const item of gone) {
    moved.splice(moved.indexOf(item), 1);
  }
  for (const item of come) {
    moved.splice(findPlace(moved, item, compare), 0, item);
  }
  return moved;
}

/** Behind all that the item does not go before. */
function findPlace<T>(sorted: readonly T[], item: T, compare: Compare<T>): number {
  let low = 0;
  let high = sorted.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (compare(item, sorted[middle] as T) < 0) {
      high = middle;
    } else {
      low = middle + 1;
    }
  }
  return low;
}
