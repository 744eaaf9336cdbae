import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** What a connection does, in its order. */
const steps: string[] = [];
const note = (step: string) => async () => {
  steps.push(step);
};

vi.mock('../../data/registration', () => ({ Registration: { everDone: () => true } }));
vi.mock('../../messaging/desktop-notifications', () => ({
  Notifications: { enable: note('notify'), disable: note('keep quiet') },
}));
vi.mock('../../messaging/receiving/intake', () => ({ queueAllCached: note('replay') }));
vi.mock('../../messaging/receiving/attachment-downloads', () => ({
  AttachmentDownloads: { start: note('download'), stop: note('stop downloads') },
}));
vi.mock('../../shell/page/window-calls', () => ({ readyForUpdates: note('update') }));

const CONNECTION = ['keep quiet', 'replay', 'download'];

let machine: { onLine: boolean };

async function switchNetwork(onLine: boolean): Promise<void> {
  machine.onLine = onLine;
  dispatchEvent(new Event(onLine ? 'online' : 'offline'));
  await vi.advanceTimersByTimeAsync(0);
}

/** What happened since the last call. */
const takeSteps = () => steps.splice(0);

beforeEach(async () => {
  vi.useFakeTimers();
  const events = new EventTarget();
  machine = { onLine: true };
  vi.stubGlobal('navigator', machine);
  for (const name of ['addEventListener', 'dispatchEvent'] as const) {
    vi.stubGlobal(name, events[name].bind(events));
  }
  vi.stubGlobal('isOnline', undefined);
  vi.resetModules();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  steps.length = 0;
});

test('a start without network waits for one', async () => {
  const { connect } = await import('./connect');
  machine.onLine = false;
  await connect();
  expect(takeSteps()).toEqual(['update', 'notify']);
  expect(globalThis).toHaveProperty('isOnline', undefined);
  await switchNetwork(true);
  expect(takeSteps()).toEqual(CONNECTION);
  expect(globalThis).toHaveProperty('isOnline', true);
});

test('only an outage of more than a second ends the connection, each time anew', async () => {
  const { connect } = await import('./connect');
  await connect();
  expect(takeSteps()).toEqual(CONNECTION);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(takeSteps()).toEqual(['notify']);

  for (let times = 0; times < 2; times += 1) {
    await switchNetwork(false);
    await vi.advanceTimersByTimeAsync(900);
    await switchNetwork(true);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(takeSteps()).toEqual([]);

    await switchNetwork(false);
    await vi.advanceTimersByTimeAsync(1000);
    expect(takeSteps()).toEqual(['stop downloads']);
    await switchNetwork(true);
    expect(takeSteps()).toEqual(CONNECTION);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(takeSteps()).toEqual(['notify']);
  }
});
