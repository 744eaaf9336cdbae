/** Runs jobs one after another, and never holds two under one id. */
export class JobQueue {
  /** Settles with the job that was added last. */
  private tail: Promise<unknown> = Promise.resolve();
  private readonly jobs = new Map<string, Promise<unknown>>();

  /** Whether a job with this id waits or runs. */
  has(id: string): boolean {
    return this.jobs.has(id);
  }

  add<T>(job: () => T | Promise<T>): Promise<T> {
    return this.addWithId(crypto.randomUUID(), job);
  }

  /** Gives the outcome of the job that is there already, if one is. A job that fails stops no other. */
  addWithId<T>(id: string, job: () => T | Promise<T>): Promise<T> {
    const known = this.jobs.get(id);
    if (known) {
      return known as Promise<T>;
    }
    const start = () => job();
    const outcome = this.tail.then(start, start);
    const release = () => {
      this.jobs.delete(id);
    };
    outcome.then(release, release);
    this.tail = outcome;
    this.jobs.set(id, outcome);
    return outcome;
  }
}
