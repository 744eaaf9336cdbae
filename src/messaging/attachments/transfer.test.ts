/** Files on their way to a real server and back. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type LocalNetwork, startLocalNetwork } from '../../../localnet';
import { fillPart } from '../../../tests/support/fill-part';
import { joinNetwork } from '../../../tests/support/network-client';
import { makeIdentity } from '../../../tests/support/peer';
import { fromUInt8ArrayToBase64 } from '../../core/encoding';
import { sleepFor } from '../../core/promises';
import type { AttachmentRecord } from '../../data/message-record';
import { downloadAttachment, downloadAttachmentOpenGroupV2 } from './download';
import { downloadFileFromFSv2, uploadFileToFsV2 } from './file-server';
import { attachmentsSurroundings } from './surroundings';
import { type UploadPointer, uploadFiles } from './upload';

const TEXT = 'Meet me at the jetty at six.';
const CONTENT = new TextEncoder().encode(TEXT);
const room = { serverUrl: 'http://rooms.test', roomId: 'main' };

const files: Record<string, Uint8Array> = {};
vi.mock('./local-files', () => ({
  readAttachmentData: async (path: string) => {
    if (!files[path]) {
      throw new Error('ENOENT');
    }
    return files[path].slice();
  },
}));

let network: LocalNetwork;
const inRoom = new Map<string, Uint8Array>();

beforeAll(async () => {
  network = await startLocalNetwork();
  joinNetwork(network, await makeIdentity());
  attachmentsSurroundings.fill({
    fileServer: network.configuration.fileServer,
    uploadFileOpenGroupV2: async content => {
      inRoom.set('7', content);
      return { fileId: '7', fileUrl: 'http://rooms.test/main/files/7' };
    },
    downloadFileOpenGroupV2: async id => inRoom.get(id),
    downloadFileOpenGroupV2ByUrl: async path => inRoom.get(path),
  });
});
afterAll(() => network.close());

/** As it comes with a message. */
function receive({ key, digest, ...pointer }: UploadPointer): AttachmentRecord {
  return {
    ...pointer,
    ...(key && { key: fromUInt8ArrayToBase64(key) }),
    ...(digest && { digest: fromUInt8ArrayToBase64(digest) }),
  };
}

const noFiles = { attachments: [], preview: [], quote: undefined };
const note = { path: 'note', size: CONTENT.length, contentType: 'text/plain', fileName: 'note' };

async function send(): Promise<AttachmentRecord> {
  files.note = CONTENT;
  const { attachments } = await uploadFiles({ ...noFiles, attachments: [note] }, undefined);
  return receive(attachments[0] as UploadPointer);
}

test('the file server keeps noise, of a length that tells little', async () => {
  const pointer = await send();
  expect(pointer).toMatchObject({ size: 28, contentType: 'text/plain', fileName: 'note' });
  const stored = (await downloadFileFromFSv2(pointer.url ?? '')) ?? new Uint8Array();
  expect(stored).toHaveLength(592);
  expect(new TextDecoder().decode(stored)).not.toContain('jetty');
  const { data } = await downloadAttachment(pointer);
  expect(new TextDecoder().decode(data)).toBe(TEXT);
});

test.each([
  ['of another file', async () => ({ digest: (await send()).digest }), 'Bad digest'],
  ['with another key', async () => ({ key: (await send()).key }), 'Bad MAC'],
  ['without a digest', () => ({ digest: '' }), 'not raw'],
  ['of an impossible size', () => ({ size: 9999 }), 'did not match'],
  ['from another server', () => ({ url: 'http://files.test.example/files/1' }), 'Unsupported'],
  ['that is gone', () => ({ id: '1' }), 'Length is 0'],
])('a pointer %s is refused', async (_what, change, message) => {
  const pointer = { ...(await send()), ...(await change()) };
  await expect(downloadAttachment(pointer)).rejects.toThrow(message);
});

test('an empty file arrives as what it is', async () => {
  files.empty = new Uint8Array();
  const empty = { ...note, path: 'empty', size: 0 };
  const { attachments } = await uploadFiles({ ...noFiles, attachments: [empty] }, undefined);
  const { data } = await downloadAttachment(receive(attachments[0] as UploadPointer));
  expect(data).toHaveLength(0);
});

test('the thumbnail of a quoted picture arrives, though its record names no size', async () => {
  files.thumbnail = CONTENT;
  const quote = { author: '', id: '1', attachments: [{ thumbnail: { path: 'thumbnail' } }] };
  const uploaded = await uploadFiles({ ...noFiles, quote }, undefined);
  const pointer = uploaded.quote?.attachments?.[0]?.thumbnail;
  const { data } = await downloadAttachment(receive(pointer as UploadPointer));
  expect(data).toEqual(CONTENT);
});

test('a reply goes without a thumbnail that is lost, a message not without its file', async () => {
  const quote = { author: '', id: '1', attachments: [{ thumbnail: { path: 'lost' } }] };
  const uploaded = await uploadFiles({ ...noFiles, quote }, undefined);
  expect(uploaded.quote?.attachments).toEqual([{ thumbnail: undefined }]);
  files.damaged = new Uint8Array();
  const attachments = [{ ...note, path: 'damaged' }];
  await expect(uploadFiles({ ...noFiles, attachments }, undefined)).rejects.toThrow('28 bytes');
});

test('a room gets its files as they are', async () => {
  files.note = CONTENT;
  const { attachments } = await uploadFiles({ ...noFiles, attachments: [note] }, room);
  expect(attachments).toEqual([
    expect.objectContaining({ id: '7', url: 'http://rooms.test/main/files/7' }),
  ]);
  expect(attachments[0]).not.toHaveProperty('key');
  expect(inRoom.get('7')).toEqual(CONTENT);

  // Other programs pad them.
  inRoom.set('7', Uint8Array.of(...CONTENT, 0, 0));
  const { data } = await downloadAttachmentOpenGroupV2({ id: '7', size: 28 }, room);
  expect(data).toEqual(CONTENT);
});

test('the files of a message are not in memory all at once', async () => {
  files.note = CONTENT;
  let underWay = 0;
  let most = 0;
  const { uploadFileOpenGroupV2: upload } = attachmentsSurroundings.get();
  const uploadFileOpenGroupV2: typeof upload = async (...file) => {
    underWay += 1;
    most = Math.max(most, underWay);
    await sleepFor(1);
    underWay -= 1;
    return upload(...file);
  };
  fillPart(attachmentsSurroundings, { uploadFileOpenGroupV2 });
  const { attachments } = await uploadFiles(
    { ...noFiles, attachments: Array(32).fill(note) },
    room,
  );
  fillPart(attachmentsSurroundings, { uploadFileOpenGroupV2: upload });
  expect(attachments).toHaveLength(32);
  expect(most).toBe(3);
});

test('the error of an upload, which the log keeps, does not name the file', async () => {
  files.note = CONTENT;
  network.setFaults('files.test', { serverReply: { status_code: 500 } });
  const attachments = [{ ...note, fileName: 'diagnosis' }];
  const error = await uploadFiles({ ...noFiles, attachments }, undefined).catch(String);
  network.setFaults('files.test');
  expect(error).toContain('failed');
  expect(error).not.toContain('diagnosis');
});

test('a file waits for the network, unless it is deleted meanwhile', async () => {
  files.kept = files.deleted = CONTENT;
  vi.stubGlobal('getGlobalOnlineStatus', () => false);
  const [sent, deleted] = ['kept', 'deleted'].map(path =>
    uploadFiles({ ...noFiles, attachments: [{ ...note, path }] }, undefined),
  );
  const failure = expect(deleted).rejects.toThrow('ENOENT');
  await sleepFor(200);
  delete files.deleted;
  vi.unstubAllGlobals();
  const { attachments } = (await sent) ?? noFiles;
  const { data } = await downloadAttachment(receive(attachments[0] as UploadPointer));
  expect(data).toEqual(CONTENT);
  await failure;
});

test('nothing is sent for nothing, and nothing without a network', async () => {
  expect(await uploadFileToFsV2(new Uint8Array())).toBeUndefined();
  vi.stubGlobal('getGlobalOnlineStatus', () => false);
  await expect(uploadFileToFsV2(CONTENT.slice())).rejects.toThrow('Network is not available');
  vi.unstubAllGlobals();
});
