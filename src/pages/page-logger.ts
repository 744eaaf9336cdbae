/** A page's log: on its own console, and redacted in the main process's log file. */
import { type LogLevel, log, setLogOutput } from '../core/log';
import { toLogText } from '../core/log-text';
import { redactAll } from '../core/redact';
import type { LogEntry } from '../shell/catalogue';
import { request, send } from '../shell/page/connection';
import { getEnvironment, getNodeVersion } from '../shell/page/window-info';

/** All five characters wide. */
const PREFIXES: Readonly<Record<LogLevel, string>> = {
  fatal: 'FATAL',
  error: 'ERROR',
  warn: 'WARN ',
  info: 'INFO ',
  debug: 'DEBUG',
  trace: 'TRACE',
};
const STORED_LEVELS: readonly LogLevel[] = ['trace', 'debug', 'info', 'warn', 'error', 'fatal'];

export function startPageLogger(environment: string | undefined): void {
  const { log: print, error, warn, info, debug, trace } = console;
  const isProduction = environment === undefined || environment === 'production';
  const printers = { fatal: error, error, warn, info, debug, trace };
  setLogOutput((level, args) => {
    const printLevel = isProduction ? print : printers[level];
    printLevel(PREFIXES[level], new Date().toISOString(), ...args);
    send('log', level, toLogText(args));
  });
  console.log = log.info;

  addEventListener('error', ({ error: thrown, message }) =>
    log.error(`Top-level unhandled error: ${thrown?.stack ?? JSON.stringify(thrown ?? message)}`),
  );
  addEventListener('unhandledrejection', ({ reason }) =>
    log.error('Top-level unhandled promise rejection:', reason?.stack ?? reason),
  );
}

/** The whole stored log as one text. */
export async function fetchLog(): Promise<string> {
  const entries = await request('fetchLog');
  const header = `${navigator.userAgent} node/${getNodeVersion()} env/${getEnvironment()}`;
  return `${header}\n${redactAll(entries.map(formatEntry).join('\n'))}`;
}

function formatEntry({ level, time, msg }: LogEntry): string {
  const name = STORED_LEVELS[level / 10 - 1];
  return `${name ? PREFIXES[name] : '     '} ${time} ${msg}`;
}
