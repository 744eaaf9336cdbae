import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cleanupLogs, fetch } from './log-files';
import { plainConsole } from './plain-console';
import { createRotatingFile } from './rotating-file';

let folder: string;

beforeEach(() => {
  folder = path.join(mkdtempSync(path.join(os.tmpdir(), 'mivra-logs-')), 'logs');
  mkdirSync(folder);
  vi.useFakeTimers({ now: new Date('2024-03-02T15:00:00Z'), toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(path.dirname(folder), { recursive: true });
});

const line = (time: string, msg = 'text') =>
  `${JSON.stringify({ name: 'log', level: 30, msg, time, v: 0 })}\n`;
const write = (name: string, ...lines: string[]) =>
  writeFileSync(path.join(folder, name), lines.join(''));

test('lines older than six days go, across the end of a month', async () => {
  write('old', line('2024-02-24T10:00:00.000Z'), line('2024-02-24T23:59:59.999Z'));
  write('garbage', 'no json\n');
  write(
    'mixed',
    line('2024-02-24T23:59:59.999Z', 'too old'),
    'no json\n',
    line('2024-02-25T00:00:00.000Z', 'just in time'),
    line('2024-03-01T00:00:00.000Z', 'new'),
  );
  const recent = line('2024-02-25T00:00:00.001Z');
  write('recent', recent);
  await cleanupLogs(folder);
  expect(readdirSync(folder).sort()).toEqual(['mixed', 'recent']);
  expect(readFileSync(path.join(folder, 'mixed'), 'utf8')).toBe(
    '{"level":30,"time":"2024-02-25T00:00:00.000Z","msg":"just in time"}\n' +
      '{"level":30,"time":"2024-03-01T00:00:00.000Z","msg":"new"}\n',
  );
  expect(readFileSync(path.join(folder, 'recent'), 'utf8')).toBe(recent);
});

test('a folder that cannot be cleaned is emptied', async () => {
  write('recent', line('2024-03-02T00:00:00.000Z'));
  mkdirSync(path.join(folder, 'subfolder'));
  await cleanupLogs(folder);
  expect(readdirSync(folder)).toEqual([]);
});

test('the whole log comes in the order of time, with the list of its files', async () => {
  write('a', line('2024-03-02T12:00:00.000Z', 'second'), 'no json\n');
  write('b', line('2024-03-01T12:00:00.000Z', 'first'));
  const entries = await fetch(folder);
  expect(entries.map(({ msg }) => msg)).toEqual([
    'first',
    'second',
    'Loaded this list of log files from logPath: a, b',
  ]);
  expect(entries[0]).toEqual({ level: 30, time: '2024-03-01T12:00:00.000Z', msg: 'first' });
});

test('a missing folder is made and gives only the list', async () => {
  rmSync(folder, { recursive: true });
  const entries = await fetch(folder);
  expect(entries.map(({ msg }) => msg)).toEqual(['Loaded this list of log files from logPath: ']);
  expect(existsSync(folder)).toBe(true);
});

test('the log file starts anew each day, keeps three copies, and comes back when it is deleted', () => {
  const file = path.join(folder, 'log.log');
  const log = createRotatingFile(file);
  for (const day of [2, 3, 4, 5, 6]) {
    vi.setSystemTime(new Date(`2024-03-0${day}T00:00:00Z`));
    log.write(`${day} `);
    log.write(`${day}`);
  }
  const read = (name: string) => readFileSync(path.join(folder, name), 'utf8');
  expect(readdirSync(folder).map(name => [name, read(name)])).toEqual([
    ['log.log', '6 6'],
    ['log.log.0', '5 5'],
    ['log.log.1', '4 4'],
    ['log.log.2', '3 3'],
  ]);
  rmSync(folder, { recursive: true });
  log.write('again');
  expect(read('log.log')).toBe('again');
});

test('a log folder that cannot be used fails neither the start nor who logs', async () => {
  const error = vi.spyOn(plainConsole, 'error').mockImplementation(() => {});
  write('file', '');
  const unusable = path.join(folder, 'file');
  await cleanupLogs(path.join(unusable, 'logs'));
  error.mockClear();
  createRotatingFile(path.join(unusable, 'log.log')).write('line');
  expect(error).toHaveBeenCalledOnce();
});
