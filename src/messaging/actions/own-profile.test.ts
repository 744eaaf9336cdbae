import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestAccount, type TestAccount } from '../../../tests/support/account';
import { deferred } from '../../core/promises';
import { Data } from '../../data/data';
import { Storage } from '../../data/item-store';
import { closeToast, getToasts } from '../../state/toasts';
import { uploadFileToFsV2 } from '../attachments/file-server';
import { getConversationController } from '../conversations/controller';
import { updateOurProfileSync } from '../receiving/profile-updates';
import { commitProfileEdits, removeOurAvatar } from './own-profile';

vi.mock('../account/configuration-sync', () => ({ forceSyncConfigurationNowIfNeeded: vi.fn() }));

vi.mock('../attachments/file-server', () => ({
  uploadFileToFsV2: vi.fn(async () => ({ fileId: '2', fileUrl: 'http://files.test/files/2' })),
}));
vi.mock('../attachments/new-attachment', () => ({
  processNewAttachment: async ({ data }: { data: Uint8Array }) => ({
    path: new TextDecoder().decode(data),
  }),
}));

const changePicture = (content: string) =>
  commitProfileEdits('Ana', 'Ana', `data:image/png,${content}`);

let us: TestAccount;

beforeEach(async () => {
  for (const { id } of getToasts()) {
    closeToast(id);
  }
  us = await openTestAccount();
});
afterEach(() => {
  Storage.reset();
  us.database.end();
});

test('a new name is there while the picture that was chosen with it is on its way', async () => {
  await getConversationController().getOrCreateAndWait(us.id, 'private');
  vi.mocked(uploadFileToFsV2).mockReturnValueOnce(new Promise(() => {}));
  commitProfileEdits('Ana', 'Anne', 'data:image/png,first');
  await expect.poll(() => Data.getConversationById(us.id)).toMatchObject({ profileName: 'Anne' });
});

test('a removed picture does not come back with a new name from another device', async () => {
  const conversation = await getConversationController().getOrCreateAndWait(us.id, 'private');
  await conversation.setMivraProfile({ displayName: 'Ana', avatar: 'aa/old' });
  await removeOurAvatar();
  await updateOurProfileSync({ displayName: 'Anne' }, undefined);
  expect(conversation.getProfileName()).toBe('Anne');
  expect(conversation.get('avatar')).toBeNull();
});

test.each([
  ['removed', removeOurAvatar],
  ['replaced', () => changePicture('new')],
])('a picture that could not be %s stays, also for others', async (_, change) => {
  const conversation = await getConversationController().getOrCreateAndWait(us.id, 'private');
  await conversation.setMivraProfile({ displayName: 'Ana', avatar: 'aa/old' });
  const present = { avatar: { path: 'aa/old' }, avatarPointer: 'http://files.test/files/1' };
  conversation.set({ ...present, profileKey: 'ab' });
  vi.spyOn(Data, 'updateConversation').mockRejectedValueOnce(new Error('disk full'));
  await change();
  expect(getToasts().at(-1)).toMatchObject({ type: 'error', title: 'disk full' });
  await conversation.commit();
  expect(await Data.getConversationById(us.id)).toMatchObject({ ...present, profileKey: 'ab' });
});

test.each([
  ['is removed', removeOurAvatar, null],
  ['gives way to another', () => changePicture('second'), { path: 'second' }],
])(
  'a picture that is still on its way does not come after all when it %s',
  async (_, change, avatar) => {
    const conversation = await getConversationController().getOrCreateAndWait(us.id, 'private');
    await conversation.setMivraProfile({ displayName: 'Ana', avatar: 'aa/old' });
    const uploading = deferred<Awaited<ReturnType<typeof uploadFileToFsV2>>>();
    vi.mocked(uploadFileToFsV2).mockClear().mockReturnValueOnce(uploading.promise);
    const changing = changePicture('first');
    await expect.poll(() => uploadFileToFsV2).toHaveBeenCalledOnce();
    await change();
    uploading.resolve({ fileId: '1', fileUrl: 'http://files.test/files/1' });
    await changing;
    expect(conversation.get('avatar')).toEqual(avatar);
  },
);
