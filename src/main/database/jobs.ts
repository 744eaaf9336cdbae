/** What the database's thread does for the main process and, through it, for the main window. */
import { toLogFormat } from '../../core/log-text';
import { packFrame } from '../../shell/frames';
import { pageOperations, sqlNode } from './sql-node';

export interface DatabaseJob {
  readonly id: number;
  readonly name: string;
  readonly args: readonly unknown[];
  /** The id that a page gave its job. Pages have fewer operations, and get their replies packed. */
  readonly pageJobId?: number;
}

export interface DatabaseReply {
  readonly id: number;
  readonly error?: DatabaseError;
  readonly result?: unknown;
}

/** A failure on its way between threads, which keep no more than this of an error anyway. */
export interface DatabaseError {
  readonly message: string;
  readonly stack: string | undefined;
  /** SQLite's or the system's. */
  readonly code: string | undefined;
}

export function answerJob({ id, name, args, pageJobId }: DatabaseJob): DatabaseReply {
  if (pageJobId !== undefined) {
    return { id, result: answerPage(pageJobId, name, args) };
  }
  try {
    return { id, result: run(sqlNode, name, args) };
  } catch (error) {
    return { id, error: toDatabaseError(error) };
  }
}

export function toDatabaseError(thrown: unknown): DatabaseError {
  const { message, stack, code } = thrown as Partial<NodeJS.ErrnoException>;
  return { message: message ?? String(thrown), stack, code };
}

function answerPage(jobId: number, name: string, args: readonly unknown[]): Uint8Array {
  try {
    return packReply(jobId, null, run(pageOperations, name, args));
  } catch (error) {
    const errorText = toLogFormat(error);
    console.info(`sql channel error with call ${name}: ${errorText}`);
    return packReply(jobId, errorText, null);
  }
}

/** A copy by itself, which another thread can take over. The packer keeps its buffer for the next frame. */
function packReply(jobId: number, errorText: string | null, result: unknown): Uint8Array {
  return new Uint8Array(packFrame([0, 'sqlReply', [jobId, errorText, result]]));
}

function run(operations: object, name: string, args: readonly unknown[]): unknown {
  const operation = Object.hasOwn(operations, name) && Reflect.get(operations, name);
  if (!operation) {
    throw new Error(`sql channel: ${name} is not an available function`);
  }
  return operation(...args);
}
