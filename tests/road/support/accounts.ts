/** Users who are registered already. Each is made once a run, by the first test that asks for it. */
import { cp, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'puppeteer-core';
import type { LocalNetwork } from '../../../localnet';
import { eventually } from './inspector';
import { createHome, Program, startNetwork } from './program';
import { findOwnId, signUp } from './sign-up';

export interface Account {
  /** A folder of the test's own, for `Program.start`. */
  readonly home: string;
  readonly id: string;
  /** Where its program keeps everything. */
  readonly userDataPath: string;
}

/** An account with its program, which shows the inbox. */
export interface User extends Account {
  readonly program: Program;
  readonly page: Page;
}

type Name = 'Alice' | 'Bob' | 'Carol';

/** The same name gives the same account, without anything that another test did with it. */
export async function createAccount(
  name: Name = 'Alice',
  network?: Pick<LocalNetwork, 'configuration'>,
): Promise<Account> {
  const original = path.join('build-road', 'accounts', name);
  const isFirst = await mkdir(`${original}.claim`).then(
    () => true,
    () => false,
  );
  if (isFirst) {
    await register(name, original);
  }
  // Whoever came first starts a program and signs up meanwhile.
  const id = await eventually(() => readFile(path.join(original, 'id'), 'utf8'));
  const home = await createHome(network);
  // All but the file that names the network.
  await cp(original, home, { recursive: true, force: false });
  return { home, id, userDataPath: path.join(home, 'mivra-development') };
}

async function register(name: Name, folder: string): Promise<void> {
  const home = await createHome();
  const program = await Program.start(home);
  const page = await program.page('main');
  const { id } = await signUp(page, name);
  await program.quit();
  await rm(path.join(program.userDataPath, 'logs'), { recursive: true });
  await writeFile(path.join(home, 'id'), id);
  await cp(home, `${folder}.copy`, { recursive: true });
  await rename(`${folder}.copy`, folder);
}

export async function startUser(account: Account, env?: NodeJS.ProcessEnv): Promise<User> {
  const program = await Program.start(account.home, env);
  const page = await program.page('main');
  await findOwnId(page);
  return { ...account, program, page };
}

/** Two users who can write to each other. */
export async function startAliceAndBob(env?: NodeJS.ProcessEnv): Promise<{
  network: LocalNetwork;
  alice: User;
  bob: User;
}> {
  const network = await startNetwork();
  const [alice, bob] = await Promise.all([
    start('Alice', network, env),
    start('Bob', network, env),
  ]);
  return { network, alice, bob };
}

/** Three who know each other, as after their first words. */
export async function startFriends(): Promise<{ alice: User; bob: User; carol: User }> {
  const network = await startNetwork();
  const [alice, bob, carol] = await Promise.all([
    start('Alice', network),
    start('Bob', network),
    start('Carol', network),
  ]);
  const names = { [alice.id]: 'Alice', [bob.id]: 'Bob', [carol.id]: 'Carol' };
  await Promise.all(
    [alice, bob, carol].map(({ program, page }) =>
      program.run(page, ({ messenger }, names) => messenger.meet(names), names),
    ),
  );
  return { alice, bob, carol };
}

const start = async (name: Name, network: LocalNetwork, env?: NodeJS.ProcessEnv) =>
  startUser(await createAccount(name, network), env);
