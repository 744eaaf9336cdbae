/** The one log of the program: the main process's own lines and those that the windows send. */
import { rm } from 'node:fs/promises';
import path from 'node:path';
import pino from 'pino';
import type { MessageHandlers } from '../shell/main/shell';
import { writeConsoleTo } from './captured-console';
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
      { stream: terminal, level: 'warn' },
      { stream: createRotatingFile(path.join(logPath, 'log.log')), level: 'info' },
    ]),
  );
  writeConsoleTo((level, text) => getLogger()[level](text));
}

/** Whoever started us from one reads what needs attention there, and finds the rest in the log. */
const terminal = {
  write: (line: string) => plainConsole.error(JSON.parse(line).msg),
};

export function getLogger(): pino.Logger {
  if (!logger) {
    throw new Error("Logger hasn't been initialized yet!");
  }
  return logger;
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
