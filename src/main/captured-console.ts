/** What the main process prints goes to the log. Until there is one it waits here. */
import { toLogText } from '../core/log-text';
import { plainConsole } from './plain-console';

type Level = 'debug' | 'info' | 'warn' | 'error';
type WriteLine = (level: Level, text: string) => void;

const waiting: (readonly [Level, readonly unknown[]])[] = [];
let writeLine: WriteLine | undefined;

export function captureConsole(): void {
  const capture =
    (level: Level) =>
    (...args: unknown[]) => {
      if (writeLine) {
        writeLine(level, toLogText(args));
      } else {
        waiting.push([level, args]);
      }
    };
  for (const stream of [process.stdout, process.stderr]) {
    // The terminal that started us may be gone. Were that a fatal error, its own report would fail the same way.
    stream.on('error', () => {});
  }
  // Nobody else would tell why there never was a log.
  process.on('exit', () => {
    for (const [level, args] of waiting) {
      if (level === 'warn' || level === 'error') {
        plainConsole.error(toLogText(args));
      }
    }
  });
  console.debug = capture('debug');
  console.log = capture('info');
  console.info = console.log;
  console.warn = capture('warn');
  console.error = capture('error');
}

export function writeConsoleTo(log: WriteLine): void {
  writeLine = log;
  for (const [level, args] of waiting.splice(0)) {
    log(level, toLogText(args));
  }
}
