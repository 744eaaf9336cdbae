import { expect, test } from 'vitest';
import { toFileName } from './file-dialogs';

test.each([
  ['report.pdf', 'report.pdf'],
  ['../../.bashrc', '.bashrc'],
  ['C:\\Windows\\win.ini', 'win.ini'],
  ['a\nb\u0000.txt', 'ab.txt'],
  ['folder/..', 'file'],
  ['folder/', 'file'],
])('%j is proposed as %j', (name, proposed) => expect(toFileName(name)).toBe(proposed));
