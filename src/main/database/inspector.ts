/** The program that reads a whole database file. The process that started it tells which, and logs what it prints. */
import os from 'node:os';
import { toLogText } from '../../core/log-text';
import type { InspectorMessage, OpenFile } from './inspection';
import { checkIntegrity } from './integrity';
import { setGlobalInstance } from './open-instance';
import { openForReading } from './opening';
import { printDbStats } from './statistics';

const tell = (message: InspectorMessage, onSent = () => {}) => process.send?.(message, onSent);

console.log = (...args: unknown[]) => tell({ line: toLogText(args) });
console.warn = console.log;
os.setPriority(os.constants.priority.PRIORITY_LOW);

process.once('message', ({ path, key }: OpenFile) => {
  const connection = openForReading(path, key);
  setGlobalInstance(connection);
  printDbStats();
  let damage: string | undefined;
  try {
    checkIntegrity(connection);
  } catch (error) {
    damage = (error as Error).message;
  }
  connection.close();
  tell({ damage }, () => process.disconnect());
});
