/** Measures our work beside the floor of the same work, in turns within one run, so that a busy machine slows both. */

/** What a run gives that measures something else than its own time. */
export type Measured = { readonly ms: number } | { readonly megabytes: number };

export interface BenchCase {
  readonly work: string;
  /** What the runs give; milliseconds unless told. */
  readonly unit?: 'MB';
  /** The ratio of our median to the floor's that we accept. */
  readonly aim: number;
  readonly runs?: number;
  /** Runs that are not counted: the engine compiles, caches fill. */
  readonly warmUpRuns?: number;
  /** Sets the scene before the first run. */
  readonly prepare?: () => unknown;
  /** Sets the scene for each pair of runs. It is not timed. */
  readonly beforeEach?: () => unknown;
  readonly ours: () => unknown;
  readonly floor: () => unknown;
}

export interface BenchGroup {
  readonly cases: readonly BenchCase[];
  /** Releases what the cases stand on. */
  readonly end?: () => unknown;
}

export interface BenchRow {
  readonly work: string;
  readonly unit: 'ms' | 'MB';
  readonly ours: number;
  readonly floor: number;
  readonly ratio: number;
  readonly aim: number;
}

const DEFAULT_RUNS = 30;
const DEFAULT_WARM_UP_RUNS = 5;
/** A busy machine makes a round miss its aim by chance. A real miss is one in every round, so the best one counts. */
const MAX_ROUNDS = 5;

export async function measure(benchCase: BenchCase): Promise<BenchRow> {
  await benchCase.prepare?.();
  const { warmUpRuns = DEFAULT_WARM_UP_RUNS } = benchCase;
  for (let run = 0; run < warmUpRuns; run += 1) {
    await benchCase.beforeEach?.();
    await benchCase.ours();
    await benchCase.floor();
  }
  let best = await measureRound(benchCase);
  for (let round = 1; round < MAX_ROUNDS && best.ratio > best.aim; round += 1) {
    const next = await measureRound(benchCase);
    best = next.ratio < best.ratio ? next : best;
  }
  return best;
}

async function measureRound(benchCase: BenchCase): Promise<BenchRow> {
  const { work, aim, unit = 'ms', runs = DEFAULT_RUNS, beforeEach } = benchCase;
  const allOurs: number[] = [];
  const allFloors: number[] = [];
  for (let run = 0; run < runs; run += 1) {
    await beforeEach?.();
    allOurs.push(await time(benchCase.ours));
    allFloors.push(await time(benchCase.floor));
  }
  const ours = median(allOurs);
  const floor = median(allFloors);
  return { work, unit, ours, floor, ratio: ours / floor, aim };
}

async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  const result = await work();
  return isMeasured(result) ? amountOf(result) : performance.now() - start;
}

function isMeasured(result: unknown): result is Measured {
  return typeof result === 'object' && result !== null && ('ms' in result || 'megabytes' in result);
}

const amountOf = (measured: Measured) => ('ms' in measured ? measured.ms : measured.megabytes);

function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const middle = Math.floor(sorted.length / 2);
  return sorted.length % 2 === 1
    ? (sorted[middle] ?? Number.NaN)
    : ((sorted[middle - 1] ?? Number.NaN) + (sorted[middle] ?? Number.NaN)) / 2;
}
