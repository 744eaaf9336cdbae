import { beforeEach, expect, test, vi } from 'vitest';
import messages from '../../../_locales/en/messages.json';
import { makeConversation } from '../../../tests/support/props';
import { createTestStore } from '../../../tests/support/stage';
import { setupi18n } from '../../core/i18n';
import { settings } from '../../data/settings';
import { stageFiles, whenStaged } from '../../messaging/actions/stage-files';
import { getFileAndStoreLocally } from '../../messaging/attachments/outgoing-files';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded, quoteMessage } from '../../state/conversations';
import { getDraftForConversation, updateDraftForConversation } from '../../state/drafts';
import {
  addStagedAttachmentsInConversation,
  captionStagedAttachment,
  changeFilesOnTheirWay,
  getStagedAttachmentsState,
} from '../../state/staged-attachments';
import type { MivraStore } from '../../state/store';
import { closeToast, getToasts } from '../../state/toasts';
import type { StagedLinkPreview } from './preview/use-link-preview';
import { type SendMessage, sendDraft } from './send-draft';
import { sendVoiceMessage } from './send-voice-message';

vi.mock('../../messaging/actions/stage-files', () => ({
  stageFiles: vi.fn(),
  whenStaged: vi.fn(),
}));
vi.mock('../../messaging/attachments/outgoing-files', () => {
  const store = vi.fn();
  return {
    getFileAndStoreLocally: store,
    storeOutgoingFiles: (files: readonly unknown[]) => Promise.all(files.map(it => store(it))),
    getFileAndStoreLocallyImageBuffer: async () => ({ path: 'picture' }),
  };
});

const conversationKey = 'alice';
const sendMessage = vi.fn<SendMessage>();
const file = new File([], 'a.jpg');
let store: MivraStore;

beforeEach(() => {
  globalThis.i18n = setupi18n('en', messages);
  vi.clearAllMocks();
  vi.mocked(getFileAndStoreLocally).mockResolvedValue({ path: 'stored' });
  sendMessage.mockImplementation((_key, _message, onSending) => onSending(Promise.resolve()));
  store = createTestStore();
  for (const { id } of getToasts()) {
    closeToast(id);
  }
  open({});
  write('Hello\n');
});

const open = (props: Partial<ConversationModelProps>) =>
  store.dispatch(
    conversationAdded({
      id: conversationKey,
      data: makeConversation({ id: conversationKey, ...props }),
    }),
  );
const write = (draft: string) => updateDraftForConversation({ conversationKey, draft });
const read = () => getDraftForConversation(conversationKey);
const stage = (fileName: string) =>
  store.dispatch(
    addStagedAttachmentsInConversation({
      conversationKey,
      newAttachments: [
        {
          ...{ file, fileName, size: 1, contentType: 'image/jpeg', url: '', isVoiceMessage: false },
          ...{ fileSize: null, screenshot: null, thumbnail: null },
        },
      ],
    }),
  );
const caption = (filename: string, caption: string) =>
  captionStagedAttachment({ conversationKey, filename, caption });
const getStaged = () =>
  getStagedAttachmentsState(store.getState()).stagedAttachments[conversationKey]?.map(
    ({ fileName }) => fileName,
  );
const send = (preview?: StagedLinkPreview) =>
  sendDraft(store, conversationKey, sendMessage, preview);

test('text, files and the answered message go out together, and leave the composer', async () => {
  stage('a.jpg');
  const quote = { id: '1', author: 'bob', text: 'Hi', attachments: [], direction: 'incoming' };
  store.dispatch(quoteMessage({ ...quote, direction: 'incoming', timestamp: 1, convoId: 'bob' }));
  write('Hello @\uffd2c7bob\uffd7Bob\uffd2 \n');
  await send();
  expect(sendMessage).toHaveBeenCalledExactlyOnceWith(
    conversationKey,
    { body: 'Hello @c7bob', attachments: [{ path: 'stored' }], quote, preview: [] },
    expect.any(Function),
  );
  expect([read(), getStaged()]).toEqual(['', []]);
});

const link = { url: 'https://one.org/a_b', title: 'One', isLoaded: true };
const picture = new Blob(['a']);

test.each<[string, string, boolean, Partial<StagedLinkPreview>, object[]]>([
  ['goes with its link', 'See *https://one.org/a_b*', true, {}, [{ url: link.url, title: 'One' }]],
  [
    'has a picture',
    link.url,
    true,
    { image: picture },
    [{ url: link.url, title: 'One', image: { path: 'picture' } }],
  ],
  ['stays when its link is gone', 'See https://one.org/a', true, {}, []],
  ['stays when previews are off', link.url, false, {}, []],
  ['stays without a title', link.url, true, { title: undefined }, []],
])('a preview %s', async (_title, draft, isOn, staged, preview) => {
  vi.spyOn(settings.linkPreviews, 'get').mockReturnValue(isOn);
  write(draft);
  await send({ ...link, ...staged });
  expect(sendMessage.mock.calls[0]?.[1].preview).toEqual(preview);
});

test.each([
  ['Hello and more\n', 'and more\n'],
  ['Hello\nAnd more\n', 'And more\n'],
  ['Something else\n', 'Something else\n'],
])('what comes while files are stored stays, and nothing goes twice: %j', async (written, left) => {
  stage('a.jpg');
  const sending = Promise.all([send(), send()]);
  write(written);
  stage('b.jpg');
  await sending;
  expect(sendMessage).toHaveBeenCalledOnce();
  expect([read(), getStaged()]).toEqual([left, ['b.jpg']]);
});

test('what is written while files go out without a text stays', async () => {
  write('\n');
  stage('a.jpg');
  const sending = send();
  write('Hello\n');
  await sending;
  expect(read()).toBe('Hello\n');
});

test('whoever sends while a file is still on its way sends it along', async () => {
  store.dispatch(changeFilesOnTheirWay({ conversationKey, by: 1 }));
  vi.mocked(whenStaged).mockImplementation(async () => void stage('a.jpg'));
  await send();
  expect(sendMessage.mock.calls[0]?.[1].attachments).toEqual([{ path: 'stored' }]);
  expect(getStaged()).toEqual([]);
});

test('a text does not go without the file that was refused meanwhile', async () => {
  store.dispatch(changeFilesOnTheirWay({ conversationKey, by: 1 }));
  vi.mocked(whenStaged).mockResolvedValue();
  await send();
  expect(sendMessage).not.toHaveBeenCalled();
  expect(read()).toBe('Hello\n');
  // The next try means it.
  store.dispatch(changeFilesOnTheirWay({ conversationKey, by: -1 }));
  await send();
  expect(sendMessage).toHaveBeenCalledOnce();
});

test('a message that could not be kept comes back, before what was written since', async () => {
  stage('a.jpg');
  store.dispatch(caption('a.jpg', 'A whale'));
  vi.mocked(stageFiles).mockImplementation(async () => void stage('a.jpg'));
  sendMessage.mockImplementation((_key, _message, onSending) => {
    onSending(Promise.reject(new Error('disk full')));
    write('More\n');
  });
  await send();
  await expect
    .poll(() => getStagedAttachmentsState(store.getState()).stagedAttachments[conversationKey])
    .toMatchObject([{ file, caption: 'A whale' }]);
  expect(read()).toBe('Hello\nMore\n');
  expect(stageFiles).toHaveBeenCalledExactlyOnceWith(conversationKey, [file]);
});

test('who thinks better of it finds everything as it was', async () => {
  stage('a.jpg');
  sendMessage.mockImplementation(() => {});
  await send();
  expect([read(), getStaged()]).toEqual(['Hello\n', ['a.jpg']]);
});

test('a file that cannot be stored keeps all of it here', async () => {
  stage('a.jpg');
  vi.mocked(getFileAndStoreLocally).mockRejectedValue(new Error('disk full'));
  await send();
  expect(sendMessage).not.toHaveBeenCalled();
  expect([read(), getStaged()]).toEqual(['Hello\n', ['a.jpg']]);
  expect(getToasts()).toMatchObject([{ title: expect.stringContaining('disk full') }]);
});

test.each<[string, Partial<ConversationModelProps>, string]>([
  ['\n', {}, 'messageBodyMissing'],
  ['Hello', { isBlocked: true }, 'unblockToSend'],
  ['Hello', { type: 'group', isBlocked: true }, 'unblockGroupToSend'],
  ['Hello', { type: 'group', left: true }, 'youLeftTheGroup'],
  ['Hello', { type: 'group', isKickedFromGroup: true }, 'youLeftTheGroup'],
])('%j to %o is refused: %s', async (draft, props, toast) => {
  open(props);
  write(draft);
  await send();
  expect(getToasts().map(({ id }) => id)).toEqual([toast]);
  expect(sendMessage).not.toHaveBeenCalled();
  expect(read()).toBe(draft);
});

test('a recording goes out as a voice message, to those whom we may write', async () => {
  const blob = new Blob(['a']);
  const quote = { id: '1', author: 'bob', text: 'Hi', attachments: [], direction: 'incoming' };
  store.dispatch(quoteMessage({ ...quote, direction: 'incoming', convoId: 'bob' }));
  expect(await sendVoiceMessage(store, conversationKey, blob, sendMessage)).toBe(true);
  expect(getFileAndStoreLocally).toHaveBeenCalledExactlyOnceWith({
    file: expect.any(File),
    fileName: 'mivra-audio-message',
    contentType: 'audio/mp3',
    isVoiceMessage: true,
  });
  expect(sendMessage).toHaveBeenCalledExactlyOnceWith(
    conversationKey,
    { body: '', attachments: [{ path: 'stored' }], quote },
    expect.any(Function),
  );

  sendMessage.mockClear();
  const sendTwice = [1, 2].map(() => sendVoiceMessage(store, conversationKey, blob, sendMessage));
  expect(await Promise.all(sendTwice)).toEqual([true, false]);

  const long = new Blob([new Uint8Array(6_000_001)]);
  expect(await sendVoiceMessage(store, conversationKey, long, sendMessage)).toBe(false);
  open({ isBlocked: true });
  expect(await sendVoiceMessage(store, conversationKey, blob, sendMessage)).toBe(false);
  expect(sendMessage).toHaveBeenCalledOnce();
  expect(getToasts().map(({ id }) => id)).toEqual(['fileSizeWarning', 'unblockToSend']);
});
