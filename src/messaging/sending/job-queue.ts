/** Runs jobs one after another, and never holds two under one id. */
import { log } from '../../core/log';
import { oneAfterAnother } from '../../core/promises';

export class JobQueue {
  readonly add = oneAfterAnother();
  private readonly ids = new Set<string>();

  /** Leaves the job out while another one with its id waits or runs. */
  addWithId(id: string, job: () => Promise<void>): void {
    if (!this.ids.has(id)) {
      this.ids.add(id);
      this.add(job)
        .catch(error => log.error('A job of a queue failed:', error))
        .finally(() => this.ids.delete(id));
    }
  }
}
