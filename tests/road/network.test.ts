/** Programs of their own, whose accounts write to each other over a whole network. */
import { afterEach, expect, test } from 'vitest';
import { startAliceAndBob, startUser, type User } from './support/accounts';
import { eventually } from './support/inspector';
import { endPrograms } from './support/program';

afterEach(endPrograms);

const receive = ({ program, page }: User) =>
  program.run(page, ({ correspondent }) => correspondent.receiveTexts());

const receiveWithoutKeeping = ({ program, page }: User) =>
  program.run(page, ({ correspondent }) => correspondent.receiveTexts(() => new Promise(() => {})));

const received = ({ program, page }: User) =>
  program.run(page, ({ correspondent }) => correspondent.received);

const send = ({ program, page }: User, recipient: User, text: string) =>
  program.run(
    page,
    ({ correspondent }, to, what) => correspondent.sendText(to, what),
    recipient.id,
    text,
  );

test('two programs exchange sealed texts', async () => {
  const { alice, bob } = await startAliceAndBob();
  await Promise.all([receive(alice), receive(bob)]);

  await send(alice, bob, 'Are you there?');
  await eventually(async () =>
    expect(await received(bob)).toEqual([`${alice.id}: Are you there?`]),
  );
  await send(bob, alice, 'Yes 👋');
  await eventually(async () => expect(await received(alice)).toEqual([`${bob.id}: Yes 👋`]));
});

test('a text that came just before the program was killed comes again, and only once', async () => {
  const { network, alice, bob } = await startAliceAndBob();
  await send(alice, bob, 'one');
  await receiveWithoutKeeping(bob);
  await eventually(async () => expect(await received(bob)).toHaveLength(1));
  await bob.program.killBrowser();
  await bob.program.ended;

  const next = await startUser(bob);
  await receive(next);
  await eventually(async () => expect(await received(next)).toEqual([`${alice.id}: one`]));
  // The next poll begins when all that belongs to the last one is stored.
  const polls = () => network.log.filter(({ method }) => method === 'retrieve').length;
  const pollsBefore = polls();
  await eventually(() => expect(polls()).toBeGreaterThan(pollsBefore));
  await next.program.quit();

  const last = await startUser(bob);
  await send(alice, bob, 'two');
  await receive(last);
  await eventually(async () => expect(await received(last)).toEqual([`${alice.id}: two`]));
});
