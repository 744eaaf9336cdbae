/**
 * The logger that every room writes to. Until a page or the main process takes the lines over, they go to the console.
 */
export type LogLevel = 'fatal' | 'error' | 'warn' | 'info' | 'debug' | 'trace';

export type Logger = Record<LogLevel, (...args: unknown[]) => void>;

type LogOutput = (level: LogLevel, args: readonly unknown[]) => void;

const CONSOLE_METHOD = {
  fatal: 'error',
  error: 'error',
  warn: 'warn',
  info: 'info',
  debug: 'debug',
  trace: 'debug',
} as const;

let output: LogOutput = (level, args) => console[CONSOLE_METHOD[level]](...args);

export function setLogOutput(newOutput: LogOutput): void {
  output = newOutput;
}

export const log: Logger = {
  fatal: (...args) => output('fatal', args),
  error: (...args) => output('error', args),
  warn: (...args) => output('warn', args),
  info: (...args) => output('info', args),
  debug: (...args) => output('debug', args),
  trace: (...args) => output('trace', args),
};
