/** What the user sets, and that it holds; at the end the account goes, and leaves nothing behind. */
import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalNetwork } from '../../localnet';
import { type Account, createAccount, startUser } from './support/accounts';
import { findRow, see } from './support/chat-screens';
import { clickCloseButton, eventually, findPage, inspectBrowser } from './support/inspector';
import { endPrograms, Program, startNetwork } from './support/program';
import { press } from './support/sign-up';

const FRIEND = `c7${'a'.repeat(64)}`;
const STRANGER = `c7${'b'.repeat(64)}`;
const PASSWORD = 'lamp oil 7';
const TEXT = 'Somebody drew a whale on the map';

let network: LocalNetwork;
let alice: Account;
let program: Program;
let page: Page;

beforeAll(async () => {
  network = await startNetwork();
  alice = await createAccount('Alice', network);
  ({ program, page } = await startUser(alice));
  await program.run(
    page,
    async ({ chats, getConversationController }, friend, stranger) => {
      await chats.fill(friend, 1);
      await chats.fill(stranger, 1, { from: 1, firstUnread: 0 });
      const unknown = getConversationController().getOrThrow(stranger);
      unknown.set({ isApproved: false, unreadCount: 1 });
      await unknown.commit();
    },
    FRIEND,
    STRANGER,
  );
});
afterAll(endPrograms);

/** Where they stand, and what answers the question that follows. */
const CHANGES: readonly [page: string, row: string, ...answers: string[]][] = [
  ['Chat', 'Font Size: Small', 'large', 'Save'],
  ['Chat', 'Autoplay Audio Message.'],
  ['Chat', 'Enable Link Previews', 'OK'],
  ['Privacy', 'Typing Indicators'],
  ['Privacy', 'Voice and Video Calls', 'OK'],
  ['Privacy', 'Hide Message Request Banner'],
  ['Privacy', 'Read Receipts'],
  ['Privacy', 'Shear Old Social Group Messages'],
  ['Privacy', 'Auto Update'],
  ['Appearance', 'Dark Mode'],
  ['Appearance', 'Run In Background'],
  ['Appearance', 'Zoom Level: 100%', '125%', 'Save'],
  ['Notifications', 'Notification sound'],
  ['Notifications', 'Name Only'],
];

/** What the program does, rather than what it has stored, where a page can tell. */
async function readEffects() {
  await press(page, 'All Chats');
  await findRow(page, FRIEND).click();
  await see(page, 'Message 0');
  return program.run(page, async ({ settings: { settings }, windowCalls }) => {
    const text = document.querySelector('main .text-selectable') as Element;
    const reduction = screen.width <= 1440 ? 0.15 : 0;
    const microphone = await navigator.permissions.query({ name: 'microphone' });
    return {
      fontSize: getComputedStyle(text).fontSize,
      zoom: Number(document.documentElement.style.zoom) + reduction,
      ground: getComputedStyle(text).getPropertyValue('--color-inbox-background'),
      showsRequests: document.body.textContent.includes('Message Requests'),
      microphone: microphone.state,
      prunesRooms: await windowCalls.getOpengroupPruning(),
      startsInTray: await windowCalls.getStartInTray(),
      autoplay: globalThis.inboxStore?.getState().userConfig.audioAutoplay,
      linkPreviews: settings.linkPreviews.get(),
      typingIndicators: settings.typingIndicators.get(),
      calls: settings.callMediaPermissions.get(),
      readReceipts: settings.readReceipts.get(),
      autoUpdate: settings.autoUpdate.get(),
      notifications: settings.notifications.get(),
      audioNotifications: settings.audioNotifications.get(),
    };
  });
}

const BEFORE: Awaited<ReturnType<typeof readEffects>> = {
  fontSize: '14px',
  zoom: 1,
  ground: '#131313',
  showsRequests: true,
  microphone: 'denied',
  prunesRooms: true,
  startsInTray: false,
  autoplay: false,
  linkPreviews: false,
  typingIndicators: false,
  calls: false,
  readReceipts: false,
  autoUpdate: true,
  notifications: 'message',
  audioNotifications: false,
};
const AFTER: typeof BEFORE = {
  fontSize: '18px',
  zoom: 1.25,
  ground: '#F0F0F0',
  showsRequests: false,
  // Without it there are no calls.
  microphone: 'granted',
  prunesRooms: false,
  startsInTray: true,
  autoplay: true,
  linkPreviews: true,
  typingIndicators: true,
  calls: true,
  readReceipts: true,
  autoUpdate: false,
  notifications: 'name',
  audioNotifications: true,
};

async function openSettings(category: string): Promise<void> {
  await press(page, 'Settings');
  await press(page, category);
}

async function fill(placeholder: string, text: string): Promise<void> {
  await page.locator(`::-p-aria([name="${placeholder}"][role="textbox"])`).fill(text);
}

test('every setting takes effect at once, and still has it after a restart that asks for the new password', async () => {
  await eventually(async () => expect(await readEffects()).toEqual(BEFORE));
  await press(page, 'Settings');
  for (const [category, row, ...answers] of CHANGES) {
    await press(page, category);
    for (const name of [row, ...answers]) {
      await page.locator(`::-p-aria([name="${name}"])`).click();
    }
  }
  await eventually(async () => expect(await readEffects()).toEqual(AFTER));

  await openSettings('Recovery Phrase');
  await press(page, 'OK');
  await fill('Enter your password', PASSWORD);
  await fill('Confirm the password', PASSWORD);
  await press(page, 'Save');
  await page.locator('::-p-text(Password set successfully.)').wait();
  await program.quit();

  program = await Program.start(alice.home);
  const prompt = await program.page('password');
  await prompt.locator('#password-prompt-input').fill(PASSWORD);
  await prompt.keyboard.press('Enter');
  page = await program.page('main');
  await eventually(async () => expect(await readEffects()).toEqual(AFTER));
  await program.run(page, ({ windowCalls }, old) => windowCalls.setPassword(null, old), PASSWORD);
});

test('the recovery phrase asks for the password each time, and so does its removal', async () => {
  await program.run(page, ({ windowCalls }, chosen) => windowCalls.setPassword(chosen), PASSWORD);
  const phrase = await program.run(page, ({ Storage }) => Storage.get('mnemonic', ''));
  const seesPhrase = () =>
    page.evaluate(words => document.body.textContent.includes(words), phrase);
  for (const attempt of [1, 2]) {
    await openSettings('Recovery Phrase');
    expect([attempt, await seesPhrase()]).toEqual([attempt, false]);
    await fill('Enter your password', PASSWORD);
    await page.keyboard.press('Enter');
    await page.locator('::-p-text(Copy your Recovery Seed and keep it safe.)').wait();
    expect(await seesPhrase()).toBe(true);
    await press(page, 'Privacy');
  }
  await press(page, 'Remove Password');
  await fill('Enter your password', 'wrong');
  await press(page, 'Remove');
  await page.locator('::-p-text(Incorrect password)').wait();
  await fill('Enter your password', PASSWORD);
  await press(page, 'Remove');
  // The button that began it is gone.
  await page.waitForFunction(() => document.activeElement?.textContent === 'Set Password');
});

test('from the list of requests one comes to what somebody wrote', async () => {
  await openSettings('View Message Requests');
  await page.locator('main button[aria-label^="Avatar"]').click();
  await page.locator('[role="dialog"]').wait();
  await page.keyboard.press('Enter');
  await see(page, 'Message 1');
});

test('the hops are those in use, also when they change', async () => {
  await openSettings('Hops');
  const readHops = () =>
    page.$$eval('main li code', places => places.map(({ textContent }) => textContent));
  const hops = await eventually(async () => {
    const shown = await readHops();
    expect(shown).toHaveLength(3);
    return shown;
  });
  const entry = network.nodes.find(({ ip }) => hops[0] === `(${ip})`);
  network.setFaults(entry?.pubkey_ed25519 ?? '', { answer: { status: 500 } });
  await eventually(async () => {
    // Paths are judged by what goes over them, and none leads to a node that it holds: each time another one is asked.
    const somebody = `c7${randomBytes(32).toString('hex')}`;
    await program.run(page, ({ messenger }, id) => messenger.storeBare(id, 'AAAA'), somebody);
    const shown = await readHops();
    expect(shown).toHaveLength(3);
    expect(shown).not.toContain(hops[0]);
  });
  network.repairNodes();
});

/** The files of the account that hold one of the words. */
function findTraces(words: readonly string[]): string[] {
  return readdirSync(alice.userDataPath, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => path.join(entry.parentPath, entry.name))
    .filter(file => {
      // The browser deletes some of its own meanwhile.
      if (!existsSync(file)) {
        return false;
      }
      const content = readFileSync(file);
      return words.some(word => content.includes(word) || content.includes(word, 0, 'utf16le'));
    });
}

test('an account is deleted once all nodes have deleted it, and nothing is left on the disk', async () => {
  const address = await program.run(page, ({ Storage }) => Storage.get('userAddress', ''));
  const words = [alice.id, alice.id.slice(2), address, 'Alice', TEXT];
  await program.run(page, ({ messenger }, id, text) => messenger.send(id, text), FRIEND, TEXT);
  // Also as long as the account is there, nothing tells whose it is.
  expect(findTraces(words)).toEqual([]);
  writeFileSync(path.join(alice.userDataPath, 'browser', 'trace'), alice.id);
  expect(findTraces(words)).toHaveLength(1);
  const deleteAll = async () => {
    await openSettings('Clear Data');
    await press(page, 'Entire Account');
    await press(page, 'I am sure');
  };

  const [refusing] = network.swarmOf(alice.id);
  network.setFaults(refusing?.pubkey_ed25519 ?? '', { storageAnswer: { status: 500 } });
  await deleteAll();
  await page.locator(`::-p-text(${refusing?.pubkey_ed25519})`).wait();
  await press(page, 'Cancel');
  network.repairNodes();
  await press(page, 'All Chats');
  await findRow(page, FRIEND).click();
  await see(page, TEXT);

  await deleteAll();
  expect(await program.ended).toBe(0);
  // The program has started itself again.
  const fresh = await findPage(await inspectBrowser(alice.userDataPath), 'main.html');
  await fresh.locator('::-p-text(Create Account)').wait();
  expect(findTraces(words)).toEqual([]);
  await clickCloseButton(fresh);
  await eventually(async () => expect(await program.readLog()).toContain('the windows are closed'));
});
