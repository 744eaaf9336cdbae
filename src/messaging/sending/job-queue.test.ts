import { expect, test } from 'vitest';
import { sleepFor } from '../../core/promises';
import { JobQueue } from './job-queue';

test('jobs run one after another, whether they fail or not', async () => {
  const queue = new JobQueue();
  const steps: string[] = [];
  const job = (name: string, ms: number) => async () => {
    steps.push(`${name} starts`);
    await sleepFor(ms);
    steps.push(`${name} ends`);
    if (name === 'first') {
      throw new Error('failure');
    }
    return name;
  };
  const outcomes = [queue.add(job('first', 5)), queue.add(job('second', 1)), queue.add(() => 3)];
  expect(await Promise.allSettled(outcomes)).toMatchObject([
    { reason: new Error('failure') },
    { value: 'second' },
    { value: 3 },
  ]);
  expect(steps).toEqual(['first starts', 'first ends', 'second starts', 'second ends']);
});

test('an id stands for one job until that has settled', async () => {
  const queue = new JobQueue();
  const first = queue.addWithId('id', () => 'first');
  expect(queue.has('id')).toBe(true);
  expect(await queue.addWithId('id', () => 'second')).toBe('first');
  await first;
  expect(queue.has('id')).toBe(false);
  expect(await queue.addWithId('id', () => 'third')).toBe('third');
});
