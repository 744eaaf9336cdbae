/** The one log of the program: the main process's own lines and those that the windows send. */
import { rm } from 'node:fs/promises';
import path from 'node:path';
import pino from 'pino';
import { toLogText } from '../core/log-text';
import type { MessageHandlers } from '../shell/main/shell';
import { cleanupLogs, fetch } from './log-files';
import { plainConsole } from './plain-console';
import { createRotatingFile } from './rotating-file';
import { userDataPath } from './user-config';

const logPath = path.join(userDataPath, 'logs');

let logger: pino.Logger | undefined;

export async function initializeLogger(): Promise<void> {
  if (logger) {
    throw new Error('Already called initialize!');
  }
  await cleanupLogs(logPath);
  logger ??= pino(
    { name: 'log', level: 'debug', timestamp: pino.stdTimeFunctions.isoTime },
    pino.multistream([
      { stream: process.stdout, level: 'debug' },
      { stream: createRotatingFile(path.join(logPath, 'log.log')), level: 'info' },
    ]),
  );
}

export function getLogger(): pino.Logger {
  if (!logger) {
    throw new Error("Logger hasn't been initialized yet!");
  }
  return logger;
}

/** Sends what the main process prints to the log, redacted. Until there is a logger it is only printed. */
export function captureConsole(): void {
  const capture =
    (level: 'debug' | 'info' | 'warn' | 'error') =>
    (...args: unknown[]) => {
      if (logger) {
        logger[level](toLogText(args));
      } else {
        plainConsole.log(...args);
      }
    };
  for (const stream of [process.stdout, process.stderr]) {
    // The terminal that started us may be gone. Were that a fatal error, its own report would fail the same way.
    stream.on('error', () => {});
  }
  console.debug = capture('debug');
  console.log = capture('info');
  console.info = console.log;
  console.warn = capture('warn');
  console.error = capture('error');
}

export function answerLogMessages(messages: MessageHandlers): void {
  messages.onSend('log', (_window, level, text) => getLogger()[level](text));
  messages.onRequest('fetchLog', async () => {
    console.log('fetching logs from logPath');
    try {
      return await fetch(logPath);
    } catch (error) {
      console.error('Problem loading log from disk:', error);
      throw error;
    }
  });
  messages.onRequest('deleteAllLogs', async () => {
    try {
      await rm(logPath, { recursive: true, force: true });
    } catch (error) {
      console.error('Problem deleting all logs:', error);
    }
  });
}
