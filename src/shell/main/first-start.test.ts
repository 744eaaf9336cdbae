import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleepFor } from '../../core/promises';
import { PROFILE_IN_USE, startBrowser } from './browser-process';
import { announceProgram, becomeOnlyProgram } from './first-start';
import { PROOF_HEADER } from './page-server';
import { ALREADY_RUNNING } from './shell';

let profile: string;
beforeEach(async () => {
  profile = await mkdtemp(path.join(os.tmpdir(), 'mivra-profile-'));
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  await rm(profile, { recursive: true });
});

/** Something listens where the file in the profile says that the program does. */
async function listenAtOldPort(status: number, proof: string): Promise<http.Server> {
  const server = http.createServer((_request, response) =>
    response.writeHead(status, { [PROOF_HEADER]: proof }).end(),
  );
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await announceProgram(profile, { port, cookie: 'cookie', proof: 'proof' });
  return server;
}

test('only the program itself keeps another one from starting, nobody else who listens at its port', async () => {
  const program = await listenAtOldPort(204, 'proof');
  await expect(becomeOnlyProgram(profile, async () => 'browser')).rejects.toMatchObject({
    code: ALREADY_RUNNING,
  });
  program.close();
  const stranger = await listenAtOldPort(204, 'a guess');
  expect(await becomeOnlyProgram(profile, async () => 'browser')).toBe('browser');
  stranger.close();
});

test.each([
  ['that a killed program left hanging is ended', 'none', 'SIGKILL'],
  ['whose program is about to end is waited for', 'ends', 'SIGTERM'],
])('a browser %s', async (_what, program, signal) => {
  const server = program === 'ends' ? await listenAtOldPort(409, 'proof') : undefined;
  const left = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', profile]);
  const ended = once(left, 'exit');
  await symlink(`${os.hostname()}-${left.pid}`, path.join(profile, 'SingletonLock'));
  const starting = becomeOnlyProgram(profile, async () => {
    await ended;
    return left.signalCode;
  });
  await sleepFor(300);
  expect(left.signalCode).toBeNull();
  vi.setSystemTime(Date.now() + 15_000);
  if (server) {
    await sleepFor(300);
    left.kill();
  }
  expect(await starting).toBe(signal);
  await ended;
  server?.close();
});

test.each([0, 21])('a browser that ends with %i found its profile in use', async code => {
  const browser = path.join(profile, 'browser.sh');
  const options = { host: 'mivra.localhost:80', port: 1, isDark: false, firstUrl: '' };
  await writeFile(browser, `#!/bin/sh\nexit ${code}\n`, { mode: 0o700 });
  const { started } = await startBrowser(browser, profile, options);
  await expect(started).rejects.toMatchObject({ code: PROFILE_IN_USE });
});

test('a display that is gone is not forced on the browser, which may find another', async () => {
  vi.stubEnv('DISPLAY', ':77777');
  const browser = path.join(profile, 'browser.sh');
  const options = { host: 'mivra.localhost:80', port: 1, isDark: false, firstUrl: '' };
  await writeFile(browser, '#!/bin/sh\necho "$@" >&2\nexit 1\n', { mode: 0o700 });
  const { started } = await startBrowser(browser, profile, options);
  await expect(started).rejects.toThrow(/^(?!.*ozone-platform).*--app=/s);
});
