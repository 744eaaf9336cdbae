import { beforeEach, expect, test, vi } from 'vitest';
import messages from '../../../_locales/en/messages.json';
import { createTestStore } from '../../../tests/support/stage';
import { setupi18n } from '../../core/i18n';
import { countFilesOnTheirWay, getStagedAttachmentsState } from '../../state/staged-attachments';
import { closeToast, getToasts } from '../../state/toasts';
import { prepareOutgoingFile } from '../attachments/file-pictures';
import type { ScalableFile } from '../attachments/scaling';
import { stageFiles } from './stage-files';

vi.mock('../attachments/file-pictures', () => ({
  prepareOutgoingFile: vi.fn(async ({ blob }: ScalableFile) => ({ blob })),
}));

beforeEach(() => {
  globalThis.i18n = setupi18n('en', messages);
  globalThis.inboxStore = createTestStore();
  for (const { id } of getToasts()) {
    closeToast(id);
  }
});

const makeFile = (name: string, type: string, size = 1) =>
  new File([new Uint8Array(size)], name, { type });
const photo = (name = 'a.jpg') => makeFile(name, 'image/jpeg');
const pdf = (size?: number) => makeFile('a.pdf', 'application/pdf', size);

const getStaged = (conversationKey = 'alice') =>
  getStagedAttachmentsState(createdState()).stagedAttachments[conversationKey] ?? [];
const createdState = () => (globalThis.inboxStore as NonNullable<typeof inboxStore>).getState();

const MB = 1_000_000;

test.each([
  ['photos, of one name too', [photo(), photo(), photo('b')], ['a.jpg', 'a (2).jpg', 'b'], []],
  ['a photo, then a document', [photo(), pdf()], ['a.jpg'], ['oneNonImageAtATimeToast']],
  [
    'a document, then others',
    [pdf(), photo(), pdf()],
    ['a.pdf'],
    ['cannotMixImageAndNonImageAttachments'],
  ],
  ['a document of the limit', [pdf(6 * MB)], [], ['fileSizeWarning']],
  ['one a byte smaller', [pdf(6 * MB - 1)], ['a.pdf'], []],
])('%s', async (_title, files, names, toasts) => {
  await stageFiles('alice', files);
  expect(getStaged().map(({ fileName }) => fileName)).toEqual(names);
  expect(getToasts().map(({ id }) => id)).toEqual(toasts);
});

test('32 files are enough, also when two bunches come at once', async () => {
  const bunch = Array.from({ length: 20 }, (_, index) => photo(`${index}.jpg`));
  await Promise.all([stageFiles('alice', bunch), stageFiles('alice', bunch)]);
  expect(getStaged()).toHaveLength(32);
  expect(getToasts()).toMatchObject([{ id: 'maximumAttachments' }]);
});

test('files stay with the conversation that they were dropped in', async () => {
  const staging = stageFiles('alice', [photo()]);
  stageFiles('bob', [pdf()]);
  await staging;
  await stageFiles('bob', []);
  expect([getStaged('alice'), getStaged('bob')]).toMatchObject([
    [{ fileName: 'a.jpg' }],
    [{ fileName: 'a.pdf' }],
  ]);
});

test('files show that they are on their way until they are there, or refused', async () => {
  const count = () => countFilesOnTheirWay(createdState(), 'alice');
  const staging = stageFiles('alice', [photo(), pdf()]);
  expect(count()).toBe(2);
  await staging;
  expect(count()).toBe(0);
});

test('a picture that cannot be scaled is refused; one without a preview is not', async () => {
  vi.mocked(prepareOutgoingFile).mockRejectedValueOnce(new Error('GIF is too large'));
  await stageFiles('alice', [makeFile('a.gif', 'image/gif')]);
  expect(getToasts().map(({ title }) => title)).toEqual([
    'Sorry, there was an error setting your attachment. GIF is too large',
  ]);

  await stageFiles('alice', [makeFile('a.mp4', 'video/mp4')]);
  expect(getStaged()).toMatchObject([{ fileName: 'a.mp4', url: '' }]);
});
