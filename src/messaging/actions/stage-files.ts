/** Takes files that the user chose, pasted or dropped into a composer, where they wait to be sent. */
import { MAX_ATTACHMENT_FILESIZE_BYTES } from '../../core/constants';
import { log } from '../../core/log';
import { oneAfterAnother } from '../../core/promises';
import {
  addStagedAttachmentsInConversation,
  changeFilesOnTheirWay,
  getStagedAttachmentsState,
  type StagedAttachment,
} from '../../state/staged-attachments';
import { ToastUtils } from '../../state/toasts';
import { type OutgoingFile, prepareOutgoingFile } from '../attachments/file-pictures';
import { isImage } from '../attachments/kinds';

const MAX_STAGED = 32;

/** Each file is judged by those that are staged before it. */
const inTurn = oneAfterAnother();

/** They stay with the given conversation, whichever is open when they are ready. */
export async function stageFiles(conversationKey: string, files: readonly File[]): Promise<void> {
  const count = (by: number) =>
    globalThis.inboxStore?.dispatch(changeFilesOnTheirWay({ conversationKey, by }));
  count(files.length);
  await Promise.all(
    files.map(file => inTurn(() => stageFile(conversationKey, file)).finally(() => count(-1))),
  );
}

/** Completes when all that are on their way are there. */
export const whenStaged = (): Promise<void> => inTurn(() => {});

async function stageFile(conversationKey: string, file: File): Promise<void> {
  if (!isWelcome(file, getStaged(conversationKey))) {
    return;
  }
  const outgoing = await prepare(file);
  if (!outgoing) {
    return;
  }
  const attachment: StagedAttachment = {
    file,
    size: file.size,
    fileName: makeUnique(file.name, getStaged(conversationKey)),
    contentType: file.type,
    ...makePreview(file, outgoing),
    isVoiceMessage: false,
    fileSize: null,
    screenshot: null,
    thumbnail: null,
  };
  globalThis.inboxStore?.dispatch(
    addStagedAttachmentsInConversation({ conversationKey, newAttachments: [attachment] }),
  );
}

function getStaged(conversationKey: string): readonly StagedAttachment[] {
  const state = globalThis.inboxStore?.getState();
  return (state && getStagedAttachmentsState(state).stagedAttachments[conversationKey]) ?? [];
}

/** Says why not. */
function isWelcome(file: File, staged: readonly StagedAttachment[]): boolean {
  if (staged.length >= MAX_STAGED) {
    ToastUtils.pushMaximumAttachmentsError();
  } else if (staged.some(({ contentType }) => !isImage(contentType))) {
    ToastUtils.pushMultipleNonImageError();
  } else if (staged.length > 0 && !isImage(file.type)) {
    ToastUtils.pushCannotMixError();
  } else {
    return true;
  }
  return false;
}

/** Says why not, if the file is too large even after scaling. */
async function prepare(file: File): Promise<OutgoingFile | undefined> {
  try {
    const outgoing = await prepareOutgoingFile({ contentType: file.type, blob: file });
    if (outgoing.blob.size < MAX_ATTACHMENT_FILESIZE_BYTES) {
      return outgoing;
    }
    ToastUtils.pushFileSizeErrorAsByte(MAX_ATTACHMENT_FILESIZE_BYTES);
  } catch (error) {
    log.error('Error ensuring that image is properly sized:', error);
    ToastUtils.pushLoadAttachmentFailure((error as Error).message);
  }
  return undefined;
}

/** A small one: photos are large. */
function makePreview(
  file: File,
  { pictures }: OutgoingFile,
): Pick<StagedAttachment, 'url' | 'videoUrl'> {
  if (!pictures?.thumbnail) {
    return { url: '' };
  }
  const url = URL.createObjectURL(pictures.thumbnail);
  return pictures.screenshot ? { url, videoUrl: URL.createObjectURL(file) } : { url };
}

/** Pasted pictures all have the same name: the second becomes "image (2).png". */
function makeUnique(name: string, staged: readonly StagedAttachment[]): string {
  const names = new Set(staged.map(({ fileName }) => fileName));
  const [, stem = name, extension = ''] = /^(.+)(\.[^.]*)$/.exec(name) ?? [];
  let unique = name;
  for (let count = 2; names.has(unique); count += 1) {
    unique = `${stem} (${count})${extension}`;
  }
  return unique;
}
