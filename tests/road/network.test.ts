/** Programs of their own, whose accounts write to each other over a whole network. */
import { afterEach, expect, test } from 'vitest';
import { startAliceAndBob, startUser, type User } from './support/accounts';
import { eventually } from './support/inspector';
import { endPrograms } from './support/program';

afterEach(endPrograms);

const send = ({ program, page }: User, recipient: User, text: string) =>
  program.run(page, ({ messenger }, to, what) => messenger.send(to, what), recipient.id, text);

const readTexts = ({ program, page }: User, contact: User) =>
  program.run(page, ({ messenger }, id) => messenger.readTexts(id), contact.id);

test('two users write to each other, also when one of them is killed', async () => {
  const { alice, bob } = await startAliceAndBob();
  await send(alice, bob, 'Are you there?');
  const question = { from: alice.id, body: 'Are you there?' };
  await eventually(async () => expect(await readTexts(bob, alice)).toEqual([question]));
  await send(bob, alice, 'Yes 👋');
  const answer = { from: bob.id, body: 'Yes 👋' };
  await eventually(async () => expect(await readTexts(alice, bob)).toEqual([question, answer]));

  await bob.program.killBrowser();
  await bob.program.ended;
  await send(alice, bob, 'Still there?');
  const next = await startUser(bob);
  await eventually(async () =>
    expect(await readTexts(next, alice)).toEqual([
      question,
      answer,
      { from: alice.id, body: 'Still there?' },
    ]),
  );
});
