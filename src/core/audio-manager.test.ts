import { expect, test } from 'vitest';
import { AudioManager } from './audio-manager';

test('one audio element plays at a time', () => {
  const calls: string[] = [];
  const audio = (name: string) => ({ pause: () => calls.push(`pause ${name}`) });
  const a = audio('a');
  const b = audio('b');

  // A page often clears an element when it is told that it stopped.
  AudioManager.setCurrent(
    a,
    () => {
      calls.push('stop a');
      AudioManager.clearCurrent(a);
    },
    () => calls.push('reset a'),
  );
  AudioManager.setCurrent(
    b,
    () => calls.push('stop b'),
    () => calls.push('reset b'),
  );
  expect(calls).toEqual(['pause a', 'stop a', 'reset a']);

  AudioManager.clearCurrent(a);
  AudioManager.clearCurrent(b);
  AudioManager.clearCurrent(b);
  expect(calls.slice(3)).toEqual(['stop b']);
});
