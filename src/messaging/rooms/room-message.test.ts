import { expect, test } from 'vitest';
import { bundleUtilsWorker } from '../../../tests/support/utils-worker';
import { callUtilsWorker, startUtilsWorker } from '../../core/worker/bridge';
import { parseMessages } from './room-message';

test('thousands of messages in a room hold up nobody else’s', async () => {
  startUtilsWorker.fill(await bundleUtilsWorker());
  const entries = Array.from({ length: 1000 }, (_, index) => ({
    server_id: index + 1,
    public_key: `c7${'09'.padEnd(64, '0')}`,
    timestamp: 1,
    data: btoa(`${index}`),
    signature: btoa('x'.repeat(64)),
  }));
  // The worker has to load what checks signatures.
  await parseMessages(entries.slice(0, 1));
  const finished: string[] = [];
  await Promise.all([
    parseMessages(entries).then(() => finished.push('the room')),
    callUtilsWorker('arrayBufferToStringBase64', new Uint8Array(1)).then(() =>
      finished.push('a chat'),
    ),
  ]);
  expect(finished).toEqual(['a chat', 'the room']);
});
