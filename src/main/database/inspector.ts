/** The program that reads a whole database file. The process that started it tells which, and logs what it prints. */
import os from 'node:os';
import { toLogText } from '../../core/log-text';
import { findDamage } from './damage';
import type { InspectorMessage, OpenFile } from './inspection';

const tell = (message: InspectorMessage, onSent = () => {}) => process.send?.(message, onSent);

console.log = (...args: unknown[]) => tell({ line: toLogText(args) });
console.warn = console.log;
os.setPriority(os.constants.priority.PRIORITY_LOW);

process.once('message', (file: OpenFile) => {
  tell({ damage: findDamage(file) }, () => process.disconnect());
});
