import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openTestAccount, type TestAccount } from '../../../tests/support/account';
import { userFiles } from '../../../tests/support/page-connection';
import { DURATION } from '../../core/constants';
import { Data } from '../../data/data';
import type { AttachmentRecord, MessageAttributes } from '../../data/message-record';
import {
  cleanUpOldDecryptedMedias,
  getAlreadyDecryptedMediaUrl,
  getDecryptedMediaUrl,
} from './decrypted-media';
import {
  deleteOnDisk,
  getAbsoluteAttachmentPath,
  initializeAttachmentLogic,
  readAttachmentData,
  writeNewAttachmentData,
} from './local-files';
import { storeNewAttachment } from './new-attachment';
import { storeOutgoingFiles } from './outgoing-files';
import { deleteExternalMessageFiles, loadAttachmentData } from './stored-files';

const CONTENT = new TextEncoder().encode('Meet me at the jetty at six.');
const ROOT = '/home/user/mivra/attachments.noindex';

let account: TestAccount;

beforeAll(async () => {
  account = await openTestAccount();
  await Data.generateAttachmentKeyIfEmpty();
  expect(() => getAbsoluteAttachmentPath()).toThrow('attachment logic not initialized');
  await initializeAttachmentLogic();
});
beforeEach(() => userFiles.clear());
afterAll(() => account.database.end());

const onDisk = (path: string) => `attachments.noindex/${path}`;

function damage(path: string): void {
  const file = userFiles.get(onDisk(path)) ?? new Uint8Array();
  file[30] = (file[30] ?? 0) ^ 1;
}

test('a file lies encrypted under a name that tells nothing', async () => {
  const path = await writeNewAttachmentData(CONTENT);
  expect(path).toMatch(/^([0-9a-f]{2})\/\1[0-9a-f]{62}$/);
  const [file = new Uint8Array()] = userFiles.values();
  expect(file).toHaveLength(CONTENT.length + 41);
  expect(new TextDecoder().decode(file)).not.toContain('jetty');
  expect(await readAttachmentData(path)).toEqual(CONTENT);
  await deleteOnDisk(path);
  expect(userFiles.size).toBe(0);
});

/** Ends with the test. */
function limitDisk(mostBytes: number): void {
  const write = userFiles.set.bind(userFiles);
  const disk = vi.spyOn(userFiles, 'set').mockImplementation((name, file) => {
    if (file.length > mostBytes) {
      throw new Error('ENOSPC');
    }
    return write(name, file);
  });
  onTestFinished(() => disk.mockRestore());
}

test('of a file that does not fit on the disk nothing stays', async () => {
  limitDisk(50);
  const pictures = { width: 1, height: 1, thumbnail: new Blob(['t']) };
  await expect(storeNewAttachment({ data: CONTENT }, pictures)).rejects.toThrow('ENOSPC');
  expect(userFiles.size).toBe(0);
});

test('of files that go out together none stays where one does not fit on the disk', async () => {
  limitDisk(50);
  const files = ['short', 'much longer than that'].map(text => ({
    file: new File([text], 'note.txt'),
    contentType: 'text/plain',
    fileName: 'note.txt',
    isVoiceMessage: false,
  }));
  await expect(storeOutgoingFiles(files)).rejects.toThrow('ENOSPC');
  expect(userFiles.size).toBe(0);
  expect(await storeOutgoingFiles(files.slice(0, 1))).toMatchObject([{ size: 5 }]);
});

test.each(['../config.json', 'ab/../../config.json', '..\\config.json', '', '.'])(
  'the path %j names no file',
  async path => {
    await expect(readAttachmentData(path)).rejects.toThrow('Invalid relative path');
    await expect(deleteOnDisk(path)).rejects.toThrow('Invalid relative path');
  },
);

test('a damaged file is never taken for an empty one', async () => {
  const path = await writeNewAttachmentData(CONTENT);
  damage(path);
  expect(await readAttachmentData(path)).toHaveLength(0);
  await expect(loadAttachmentData({ path, size: CONTENT.length })).rejects.toThrow('28 bytes');
});

test('a file is decrypted once, until nobody has asked for it for an hour', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const url = `${ROOT}/${await writeNewAttachmentData(CONTENT)}`;
  expect(getAlreadyDecryptedMediaUrl(url)).toBeNull();
  const [first, second] = await Promise.all([
    getDecryptedMediaUrl(url, 'image/png'),
    getDecryptedMediaUrl(url, 'image/png'),
  ]);
  expect(first).toMatch(/^blob:/);
  expect([second, getAlreadyDecryptedMediaUrl(url)]).toEqual([first, first]);
  expect(await (await fetch(first)).text()).toBe('Meet me at the jetty at six.');

  vi.setSystemTime(Date.now() + DURATION.HOURS - 1000);
  cleanUpOldDecryptedMedias();
  expect(getAlreadyDecryptedMediaUrl(url)).toBe(first);
  vi.setSystemTime(Date.now() + 2000);
  cleanUpOldDecryptedMedias();
  expect(getAlreadyDecryptedMediaUrl(url)).toBeNull();
});

test('of large pictures and films only the latest of each kind stay decrypted', async () => {
  const urls: string[] = [];
  for (const [contentType, size] of [
    ['audio/mp3', 1_000_000],
    ['image/png', 1_000_000],
    ['video/mp4', 1_000_000],
    ['video/mp4', 21_000_000],
    ['image/png', 21_000_000],
  ] as const) {
    const url = `${ROOT}/${await writeNewAttachmentData(new Uint8Array(size))}`;
    await getDecryptedMediaUrl(url, contentType);
    urls.push(url);
  }
  const areThere = urls.map(url => getAlreadyDecryptedMediaUrl(url) !== null);
  expect(areThere).toEqual([true, false, false, true, true]);
});

test('a file that does not decrypt comes back as it is, and is tried again', async () => {
  const path = await writeNewAttachmentData(CONTENT);
  damage(path);
  const url = `${ROOT}/${path}`;
  expect(await getDecryptedMediaUrl(url, 'image/png')).toBe(url);
  damage(path);
  expect(await getDecryptedMediaUrl(url, 'image/png')).toMatch(/^blob:/);
  expect(await getDecryptedMediaUrl('images/x.png', 'image/png')).toBe('images/x.png');
});

test.each<[string, AttachmentRecord, string[]]>([
  ['that came by itself', {}, []],
  ['of the quoted message', { copied: true }, ['quoted']],
  ['of an older reply of ours', { objectUrl: `${ROOT}/quoted` }, ['quoted']],
])('with a message go its files; a quoted picture %s: %j', async (_whose, thumbnail, left) => {
  const files = ['file', 'thumbnail', 'screenshot', 'link', 'small link', 'quoted'];
  for (const name of files) {
    userFiles.set(onDisk(name), CONTENT);
  }
  await deleteExternalMessageFiles({
    type: 'outgoing',
    attachments: [
      { path: 'file', thumbnail: { path: 'thumbnail' }, screenshot: { path: 'screenshot' } },
    ],
    preview: [{ image: { path: 'link', thumbnail: { path: 'small link' } } }, {}],
    quote: { attachments: [{ thumbnail: { path: 'quoted', ...thumbnail } }, {}] },
  } as MessageAttributes);
  expect([...userFiles.keys()]).toEqual(left.map(onDisk));
});
