/**
 * The logger that every room writes to. Until a page or the main process takes the lines over, they go to the console.
 */
import { ShuttingDownError } from './errors';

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

/** Whatever the program's end cuts off is no fault, wherever it shows. */
const outputFault: LogOutput = (level, args) =>
  output(args.some(arg => arg instanceof ShuttingDownError) ? 'info' : level, args);

export const log: Logger = {
  fatal: (...args) => output('fatal', args),
  error: (...args) => outputFault('error', args),
  warn: (...args) => outputFault('warn', args),
  info: (...args) => output('info', args),
  debug: (...args) => output('debug', args),
  trace: (...args) => output('trace', args),
};
