import { beforeEach, expect, test, vi } from 'vitest';

const connection = vi.hoisted(() => ({ send: vi.fn(), request: vi.fn(), onPush: vi.fn() }));
vi.mock('../shell/page/connection', () => connection);

const TWO_MINUTES_MS = 120_000;

let page: typeof import('./channel');
let reply: (id: number, error: string | null, result: unknown) => void;

beforeEach(async () => {
  vi.resetAllMocks();
  vi.resetModules();
  vi.useFakeTimers();
  page = await import('./channel');
  page.initData();
  reply = connection.onPush.mock.lastCall?.[1];
});

test('replies find their jobs in any order', async () => {
  const first = page.channels.getItemById('a');
  const second = page.channels.getMessageCount();
  expect(connection.send.mock.calls).toEqual([
    ['sqlJob', 1, 'getItemById', 'a'],
    ['sqlJob', 2, 'getMessageCount'],
  ]);
  reply(2, null, 5);
  reply(1, 'SqliteError: no such table', null);
  expect(await second).toBe(5);
  await expect(first).rejects.toThrow(
    'Error received from SQL channel job 1 (getItemById): SqliteError: no such table',
  );
  expect(() => reply(1, null, null)).toThrow('did not have it in our registry');
});

test('a job without an answer fails after two minutes; the late answer is no error', async () => {
  const failure = expect(page.channels.getAllItems()).rejects.toThrow(
    'SQL channel job 1 (getAllItems) timed out',
  );
  await vi.advanceTimersByTimeAsync(TWO_MINUTES_MS);
  await failure;
  reply(1, null, []);
});

test('a job that cannot be sent leaves nothing behind that a shutdown would wait for', async () => {
  connection.send.mockImplementationOnce(() => {
    throw new Error('cannot be packed');
  });
  await expect(page.channels.getAllItems()).rejects.toThrow('cannot be packed');
  await page._shutdown();
});

test('a shutdown waits for the jobs under way and takes only the closing', async () => {
  const job = page.channels.getMessageCount();
  const ended = vi.fn();
  const drain = page._shutdown().then(ended);
  await expect(page.channels.getAllItems()).rejects.toThrow(
    'Rejecting SQL channel job (getAllItems); application is shutting down',
  );
  expect(ended).not.toHaveBeenCalled();
  reply(1, null, 0);
  await Promise.all([job, drain]);
  const closing = page.channels.close();
  expect(connection.send).toHaveBeenLastCalledWith('sqlJob', 2, 'close');
  reply(2, null, undefined);
  await closing;
});

test('whatever a shutdown cuts off is logged as no error', async () => {
  const { log, setLogOutput } = await import('../core/log');
  const output = vi.fn();
  await page._shutdown();
  setLogOutput(output);
  await page.channels.getAllItems().catch(error => log.error('A download waits:', error));
  expect(output).toHaveBeenCalledExactlyOnceWith('info', ['A download waits:', expect.any(Error)]);
});

test('a shutdown waits two minutes at most for an answer that never comes', async () => {
  const job = expect(page.channels.getMessageCount()).rejects.toThrow('timed out');
  const drain = page._shutdown();
  await vi.advanceTimersByTimeAsync(TWO_MINUTES_MS);
  await Promise.all([job, drain]);
  await page._shutdown();
});

test('a bare request fails with the error of its answer, or after two minutes', async () => {
  connection.request.mockRejectedValueOnce(new Error('not permitted'));
  await expect(page.callChannel('eraseAttachments')).rejects.toThrow('not permitted');
  connection.request.mockReturnValueOnce(new Promise(() => {}));
  const failure = expect(page.callChannel('eraseAttachments')).rejects.toThrow(
    'callChannel call to eraseAttachments timed out',
  );
  await vi.advanceTimersByTimeAsync(TWO_MINUTES_MS);
  await failure;
});

test('a repeated search hit keeps its first place', async () => {
  const { searchMessages } = await import('./messages');
  const hits = searchMessages('word*', 10);
  reply(1, null, [{ id: 'a' }, { id: 'b' }, { id: 'a' }]);
  expect(await hits).toEqual([{ id: 'a' }, { id: 'b' }]);
});
