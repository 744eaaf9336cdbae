/** Time and chance of a simulation: a month passes in seconds, and the same seed brings the same month. */

interface Timer {
  readonly id: number;
  readonly at: number;
  readonly fire: () => void;
}

export class SimulatedClock {
  /** Set ahead, all that should have happened meanwhile happens late, as on a machine that slept. */
  now = Date.UTC(2027, 0, 1);
  /** The next one to fire comes last. */
  private readonly timers: Timer[] = [];
  private lastId = 0;

  /** Takes the place of the real one for all code of this process. */
  install(): void {
    Object.assign(globalThis, {
      setTimeout: (callback: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) =>
        this.set(() => callback(...args), ms),
      clearTimeout: (id?: number) => this.clear(id),
    });
    Date.now = () => this.now;
    performance.now = () => this.now;
  }

  set(fire: () => void, ms: number): number {
    this.lastId += 1;
    const timer = { id: this.lastId, at: this.now + Math.max(0, ms), fire };
    let index = this.timers.length;
    while (index > 0 && (this.timers[index - 1] as Timer).at <= timer.at) {
      index -= 1;
    }
    this.timers.splice(index, 0, timer);
    return timer.id;
  }

  clear(id: number | undefined): void {
    const index = this.timers.findIndex(timer => timer.id === id);
    if (index !== -1) {
      this.timers.splice(index, 1);
    }
  }

  wait(ms: number): Promise<void> {
    return new Promise(resolve => this.set(resolve, ms));
  }

  /** Lets time pass until the work is done. */
  async run<T>(work: Promise<T>): Promise<T> {
    let isDone = false;
    const end = () => {
      isDone = true;
    };
    work.then(end, end);
    await nextTurn();
    while (!isDone) {
      const timer = this.timers.pop();
      if (!timer) {
        throw new Error('Nothing is left that could end the simulated work');
      }
      this.now = Math.max(this.now, timer.at);
      timer.fire();
      await nextTurn();
    }
    return work;
  }
}

/** All that follows from a timer without waiting happens before the next one fires. */
const nextTurn = () => new Promise<void>(resolve => process.nextTick(resolve));

/** Numbers from 0 to below 1. */
export function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
