import { expect, test } from 'vitest';
import { JobQueue } from './job-queue';

test('an id stands for one job until that has settled', async () => {
  const queue = new JobQueue();
  const steps: string[] = [];
  const add = (step: string) =>
    queue.addWithId('id', async () => {
      steps.push(step);
      throw new Error('failure');
    });
  add('first');
  add('second');
  await queue.add(() => steps.push('other'));
  add('third');
  await queue.add(() => {});
  expect(steps).toEqual(['first', 'other', 'third']);
});
