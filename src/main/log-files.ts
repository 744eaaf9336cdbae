/** Reads the log folder back, and drops what is too old from it. */
import { mkdir, open, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { LogEntry } from '../shell/catalogue';
import { plainConsole } from './plain-console';

const INFO = 30;
const DAYS_KEPT = 6;
/** Bytes. A text of 20,000 characters may take six times as many in JSON. */
const TWO_LINES = 256 * 1024;

/** The entries of every file of the folder in the order of their times. */
export async function fetch(logPath: string): Promise<LogEntry[]> {
  const files = await readdir(logPath).catch(async (error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') {
      throw error;
    }
    plainConsole.log('Log folder not found while fetching its content. Quick! Creating it.');
    await mkdir(logPath, { recursive: true });
    return [];
  });
  const entries = await Promise.all(files.map(file => readEntries(path.join(logPath, file))));
  const fileList: LogEntry = {
    level: INFO,
    time: new Date().toISOString(),
    msg: `Loaded this list of log files from logPath: ${files.join(', ')}`,
  };
  return [...entries.flat(), fileList].sort((a, b) =>
    a.time === b.time ? 0 : a.time < b.time ? -1 : 1,
  );
}

/** Leaves the entries of today and the six days before. A folder that cannot be cleaned is emptied. */
export async function cleanupLogs(logPath: string): Promise<void> {
  const now = new Date();
  const earliest = new Date(
    Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), now.getUTCDate() - DAYS_KEPT),
  ).toISOString();
  try {
    await mkdir(logPath, { recursive: true });
    const files = (await readdir(logPath)).map(file => path.join(logPath, file));
    await Promise.all(files.map(file => cleanupFile(file, earliest)));
  } catch (error) {
    plainConsole.error('Error cleaning logs; deleting and starting over from scratch.', error);
    await startOver(logPath).catch(error =>
      // As after a start by another user. The program works without a log, too.
      plainConsole.error('The log folder cannot be emptied:', error),
    );
  }
}

async function startOver(logPath: string): Promise<void> {
  await rm(logPath, { recursive: true, force: true });
  await mkdir(logPath, { recursive: true });
}

async function cleanupFile(file: string, earliest: string): Promise<void> {
  const [first, ...last] = await readEnds(file);
  const isRecent = (line = '') => (timeOf(line) ?? '') > earliest;
  if (isRecent(first)) {
    return;
  }
  if (!last.some(isRecent)) {
    await rm(file);
    return;
  }
  const kept = (await readEntries(file)).filter(entry => entry.time >= earliest);
  await writeFile(file, kept.map(entry => `${JSON.stringify(entry)}\n`).join(''));
}

/** Gives the first line and the last two. The start waits for it, and the whole file may be large. */
async function readEnds(file: string): Promise<(string | undefined)[]> {
  const handle = await open(file);
  try {
    const { size } = await handle.stat();
    const readFrom = async (position: number) => {
      const { buffer, bytesRead } = await handle.read({
        position,
        buffer: Buffer.alloc(TWO_LINES),
      });
      return buffer.toString('utf8', 0, bytesRead).split('\n');
    };
    const [first] = await readFrom(0);
    return [first, ...(await readFrom(Math.max(0, size - TWO_LINES))).slice(-2)];
  } finally {
    await handle.close();
  }
}

function timeOf(line: string): string | undefined {
  if (!line) {
    return undefined;
  }
  try {
    const time = JSON.parse(line)?.time;
    return isTime(time) ? time : undefined;
  } catch (error) {
    plainConsole.log('error parsing log line', error, line);
    return undefined;
  }
}

async function readEntries(file: string): Promise<LogEntry[]> {
  return (await readFile(file, 'utf8')).split('\n').flatMap(parseEntry);
}

/** Nothing for a line that is no log entry. */
function parseEntry(line: string): LogEntry[] {
  try {
    const { level, time, msg } = JSON.parse(line);
    return isTime(time) ? [{ level, time, msg }] : [];
  } catch {
    return [];
  }
}

function isTime(value: unknown): value is string {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value));
}
