/** Has the whole file read in a process of its own: that takes seconds, and must end at once when the file closes. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';

export interface OpenFile {
  readonly path: string;
  readonly key: string;
}

/** Lines for the log and, at the end, what is wrong with the file, if anything. */
export type InspectorMessage = { readonly line: string } | { readonly damage: string | undefined };

let inspector: ChildProcess | undefined;
let inspection: Promise<string | undefined> | undefined;

/** Answers what is wrong with the file. That it cannot be inspected is only logged. */
export function inspect(file: OpenFile): Promise<string | undefined> {
  inspection = runInspector(file).catch(error => {
    console.error('The inspection of the database failed:', error);
    return undefined;
  });
  return inspection;
}

/** What it has not found yet, the next start will. */
export async function endInspection(): Promise<void> {
  // One that could not start has no id yet: the signal would reach this whole process group.
  if (inspector?.pid) {
    inspector.kill('SIGKILL');
  }
  await inspection;
}

async function runInspector(file: OpenFile): Promise<string | undefined> {
  let damage: string | undefined;
  const program = fileURLToPath(new URL('inspector.mjs', import.meta.url));
  inspector = fork(program, { execArgv: [], stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
  inspector.on('message', (message: InspectorMessage) => {
    if ('line' in message) {
      console.log(message.line);
    } else {
      damage = message.damage;
    }
  });
  // Should it end before, its exit code tells.
  inspector.send(file, () => {});
  const [code] = await once(inspector, 'close');
  if (code) {
    throw new Error(`The inspector ended with code ${code}`);
  }
  return damage;
}
