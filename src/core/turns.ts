/**
 * Turns, where things of several people wait for the same places. Next comes something of whoever has had the least time there:
 * who sends much waits alone, and however much that is, their share stays the same.
 */

/** On whose account a thing has its place. */
export interface Source {
  /** Who answers for it. One person can fill hundreds of groups, and a room's server can invent any number of members. */
  readonly person: string;
  /** Who wrote it, and where. Those for whom the same person answers alternate. */
  readonly writer: string;
  /** The user has just asked for it: it comes before all others, on nobody's account. */
  readonly isAwaited?: boolean;
}

/** Of what the user chose or wrote. */
export const OURS: Source = { person: 'us', writer: 'us', isAwaited: true };

interface Sourced {
  readonly source: Source;
}

/** Whoever waits gets a free place sooner. */
const PAUSE_MS = 1000;

export function createTurns() {
  /** How long each person has had places, in milliseconds. */
  const times = new Map<string, number>();
  const present = new Set<Sourced>();
  let countedAt = 0;
  /** Nobody saves time up: whoever comes after a pause begins where the one stood who was next. */
  let least = 0;
  /** The number of each writer's last turn. */
  const lastTurns = new Map<string, number>();
  let turnCount = 0;

  const getTime = ({ person }: Source) => Math.max(times.get(person) ?? 0, least);
  const getLastTurn = ({ writer }: Source) => lastTurns.get(writer) ?? 0;

  const isBefore = (a: Source, b: Source): boolean =>
    (Number(b.isAwaited ?? false) - Number(a.isAwaited ?? false) ||
      getTime(a) - getTime(b) ||
      getLastTurn(a) - getLastTurn(b)) < 0;

  function countPresent(): void {
    const now = performance.now();
    if (present.size === 0 && now - countedAt > PAUSE_MS) {
      // Nobody waited: what somebody had before kept nobody from anything.
      times.clear();
      lastTurns.clear();
      least = 0;
    }
    for (const { source } of present) {
      times.set(source.person, (times.get(source.person) ?? 0) + now - countedAt);
    }
    countedAt = now;
  }

  return {
    /** Gives the first of those that are equal. */
    chooseNext<Thing extends Sourced>(waiting: readonly Thing[]): Thing | undefined {
      countPresent();
      let [next] = waiting;
      for (const thing of waiting) {
        if (next && isBefore(thing.source, next.source)) {
          next = thing;
        }
      }
      return next;
    },

    /** Gives what ends the turn. */
    begin(source: Source): () => void {
      if (source.isAwaited) {
        return () => {};
      }
      countPresent();
      least = getTime(source);
      // Another one may begin at the same moment.
      times.set(source.person, least + 1);
      turnCount += 1;
      lastTurns.set(source.writer, turnCount);
      const turn = { source };
      present.add(turn);
      return () => {
        countPresent();
        present.delete(turn);
      };
    },
  };
}

/**
 * Whether one more thing may have a place beside those that have one. Somebody alone may have so many; beside others, half of
 * what these leave of twice as many. So there is one for each who comes.
 */
export function hasPlace(source: Source, present: readonly Sourced[], most: number): boolean {
  const others = present.filter(it => getOwner(it.source) !== getOwner(source)).length;
  return present.length - others < most - others / 2;
}

const getOwner = ({ person, isAwaited }: Source) => (isAwaited ? OURS.person : person);

interface Task extends Sourced {
  begin(): void;
}

/** Gives what runs a few tasks beside each other, each when its turn comes. */
export function fewInTurn(most: number): <T>(source: Source, task: () => Promise<T>) => Promise<T> {
  const turns = createTurns();
  const waiting = new Set<Task>();
  const present = new Set<Task>();

  /** Of these, since no other one that waits has a place. */
  function beginSome(tasks: Iterable<Task>): void {
    const next = turns.chooseNext(
      [...tasks].filter(({ source }) => hasPlace(source, [...present], most)),
    );
    if (next) {
      waiting.delete(next);
      present.add(next);
      next.begin();
      beginSome(waiting);
    }
  }

  return (source, task) =>
    new Promise((resolve, reject) => {
      const it: Task = {
        source,
        begin() {
          const endTurn = turns.begin(source);
          task()
            .then(resolve, reject)
            .finally(() => {
              endTurn();
              present.delete(it);
              beginSome(waiting);
            });
        },
      };
      waiting.add(it);
      beginSome([it]);
    });
}
