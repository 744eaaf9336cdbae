import { oneAfterAnother } from '../../core/promises';

/** Runs jobs one after another, and never holds two under one id. A job that fails stops no other. */
export class JobQueue {
  private readonly inTurn = oneAfterAnother();
  private readonly jobs = new Map<string, Promise<unknown>>();

  /** Whether a job with this id waits or runs. */
  has(id: string): boolean {
    return this.jobs.has(id);
  }

  add<T>(job: () => T | Promise<T>): Promise<T> {
    return this.addWithId(crypto.randomUUID(), job);
  }

  /** Gives the outcome of the job that has the id already, if one does. */
  addWithId<T>(id: string, job: () => T | Promise<T>): Promise<T> {
    const known = this.jobs.get(id);
    if (known) {
      return known as Promise<T>;
    }
    const outcome = this.inTurn(job).finally(() => this.jobs.delete(id));
    this.jobs.set(id, outcome);
    return outcome;
  }
}
