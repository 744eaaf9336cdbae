/**
 * A log file that starts anew every day (UTC) and keeps a few old copies beside it: `log.log.0` is the newest.
 * Each line opens the file by its name, so a deleted file or folder comes back with the next line.
 */
import { appendFileSync, existsSync, mkdirSync, renameSync, statSync } from 'node:fs';
import path from 'node:path';
import { plainConsole } from './plain-console';

const OLD_COPIES = 3;

export function createRotatingFile(file: string): { write(line: string): void } {
  let day = existsSync(file) ? dayOf(statSync(file).mtimeMs) : today();

  return {
    write(line) {
      try {
        if (day !== today()) {
          rotate(file);
          day = today();
        }
        append(file, line);
      } catch (error) {
        // A full disk must not make whatever logs a line fail.
        plainConsole.error('Cannot write to the log file:', error);
      }
    },
  };
}

function append(file: string, line: string): void {
  try {
    appendFileSync(file, line, { mode: 0o600 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      throw error;
    }
    mkdirSync(path.dirname(file), { recursive: true });
    appendFileSync(file, line, { mode: 0o600 });
  }
}

function rotate(file: string): void {
  const copies = [file, ...Array.from({ length: OLD_COPIES }, (_, index) => `${file}.${index}`)];
  for (let index = copies.length - 1; index > 0; index -= 1) {
    const [from, to] = [copies[index - 1] as string, copies[index] as string];
    if (existsSync(from)) {
      renameSync(from, to);
    }
  }
}

function today(): string {
  return dayOf(Date.now());
}

function dayOf(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}
