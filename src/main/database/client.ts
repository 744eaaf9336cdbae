/** The main process's end of the database, which works in a thread of its own: one job after another, as they came. */
import type { SqlNode } from '../../data/operations';
import type { DatabaseError, DatabaseJob, DatabaseReply } from './jobs';

/** What the thread sends besides replies. */
export interface DatabaseNews {
  readonly log?: readonly [level: 'debug' | 'info' | 'warn' | 'error', text: string];
  /** Damage that was found while the database is in use and that nothing repairs. It is closed now. */
  readonly damage?: DatabaseError;
}

/** What the client needs of the thread. A `Worker` has it. */
export interface DatabaseThread {
  postMessage(job: DatabaseJob): void;
  on(event: 'message', listener: (message: DatabaseReply | DatabaseNews) => void): unknown;
}

interface Waiting {
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

let thread: DatabaseThread | undefined;
let lastId = 0;
const waiting = new Map<number, Waiting>();

let onDamage: (error: Error) => void = () => {};

export function whenDamaged(listener: (error: Error) => void): void {
  onDamage = listener;
}

/** Must come before the first job. */
export function connectToDatabase(newThread: DatabaseThread): void {
  thread = newThread;
  thread.on('message', message => {
    if ('id' in message) {
      settle(message);
    } else if (message.log) {
      const [level, text] = message.log;
      console[level](text);
    } else if (message.damage) {
      onDamage(toError(message.damage));
    }
  });
}

export function callDatabase<Name extends keyof SqlNode>(
  name: Name,
  ...args: Parameters<SqlNode[Name]>
): Promise<ReturnType<SqlNode[Name]>> {
  return post({ name, args });
}

/** Answers a packed frame for the page, also when the job fails. */
export function doPageJob(
  pageJobId: number,
  name: string,
  args: readonly unknown[],
): Promise<Uint8Array> {
  return post({ name, args, pageJobId });
}

function post(job: Omit<DatabaseJob, 'id'>): Promise<never> {
  lastId += 1;
  const id = lastId;
  return new Promise((resolve, reject) => {
    if (!thread) {
      throw new Error(`The database is asked for ${job.name} before its thread was started`);
    }
    thread.postMessage({ id, ...job });
    waiting.set(id, { resolve, reject });
  });
}

function settle({ id, error, result }: DatabaseReply): void {
  const job = waiting.get(id);
  waiting.delete(id);
  if (error) {
    job?.reject(toError(error));
  } else {
    job?.resolve(result as never);
  }
}

function toError({ message, ...details }: DatabaseError): Error {
  return Object.assign(new Error(message), details);
}
