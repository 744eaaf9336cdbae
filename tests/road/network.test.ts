/** Programs of their own, whose accounts write to each other over a whole network. */
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalNetwork, startLocalNetwork } from '../../localnet';
import { eventually } from './support/inspector';
import { createHome, endPrograms, Program } from './support/program';

let network: LocalNetwork;

beforeEach(async () => {
  network = await startLocalNetwork();
});
afterEach(async () => {
  await endPrograms();
  await network.close();
});

async function newHome(): Promise<string> {
  const home = await createHome();
  await network.writeConfiguration(path.join(home, 'network.json'));
  return home;
}

async function start(home: string) {
  const program = await Program.start(home);
  const page = await program.page('main');
  return {
    program,
    signUp: () => program.run(page, ({ correspondent }) => correspondent.signUp()),
    receive: () => program.run(page, ({ correspondent }) => correspondent.receiveTexts()),
    receiveWithoutKeeping: () =>
      program.run(page, ({ correspondent }) =>
        correspondent.receiveTexts(() => new Promise(() => {})),
      ),
    send: (recipient: string, text: string) =>
      program.run(
        page,
        ({ correspondent }, to, what) => correspondent.sendText(to, what),
        recipient,
        text,
      ),
    received: () => program.run(page, ({ correspondent }) => correspondent.received),
  };
}

test('two programs exchange sealed texts', async () => {
  const [alice, bob] = await Promise.all([start(await newHome()), start(await newHome())]);
  const [aliceId, bobId] = await Promise.all([alice.signUp(), bob.signUp()]);
  await Promise.all([alice.receive(), bob.receive()]);

  await alice.send(bobId, 'Are you there?');
  await eventually(async () =>
    expect(await bob.received()).toEqual([`${aliceId}: Are you there?`]),
  );
  await bob.send(aliceId, 'Yes 👋');
  await eventually(async () => expect(await alice.received()).toEqual([`${bobId}: Yes 👋`]));
});

test('a text that came just before the program was killed comes again, and only once', async () => {
  const alice = await start(await newHome());
  const aliceId = await alice.signUp();
  const home = await newHome();
  const killed = await start(home);
  const bobId = await killed.signUp();
  await alice.send(bobId, 'one');
  await killed.receiveWithoutKeeping();
  await eventually(async () => expect(await killed.received()).toHaveLength(1));
  await killed.program.killBrowser();
  await killed.program.ended;

  const next = await start(home);
  await next.receive();
  await eventually(async () => expect(await next.received()).toEqual([`${aliceId}: one`]));
  // The next poll begins when all that belongs to the last one is stored.
  const polls = () => network.log.filter(({ method }) => method === 'retrieve').length;
  const pollsBefore = polls();
  await eventually(() => expect(polls()).toBeGreaterThan(pollsBefore));
  await next.program.quit();

  const last = await start(home);
  await alice.send(bobId, 'two');
  await last.receive();
  await eventually(async () => expect(await last.received()).toEqual([`${aliceId}: two`]));
});
