/** Takes files that the user chose, pasted or dropped into a composer, where they wait to be sent. */
import { MAX_ATTACHMENT_FILESIZE_BYTES } from '../../core/constants';
import { log } from '../../core/log';
import {
  addStagedAttachmentsInConversation,
  getStagedAttachmentsState,
  type StagedAttachment,
} from '../../state/staged-attachments';
import { ToastUtils } from '../../state/toasts';
import {
  IMAGE_JPEG,
  isImage,
  isImageTypeSupported,
  isVideoTypeSupported,
} from '../attachments/kinds';
import { autoScale, autoScaleForThumbnail } from '../attachments/scaling';
import { makeVideoScreenshot } from '../attachments/video-screenshot';

const MAX_STAGED = 32;

/** Each file is judged by those that are staged before it, so they come one after another. */
let lastStaged: Promise<void> = Promise.resolve();

/** They stay with the given conversation, whichever is open when they are ready. */
export function stageFiles(conversationKey: string, files: readonly File[]): Promise<void> {
  for (const file of files) {
    lastStaged = lastStaged.then(() => stageFile(conversationKey, file));
  }
  return lastStaged;
}

async function stageFile(conversationKey: string, file: File): Promise<void> {
  if (!isWelcome(file, getStaged(conversationKey)) || !(await isSmallEnough(file))) {
    return;
  }
  const preview = await makePreview(file).catch(error => {
    log.error(`Was unable to generate thumbnail for file type ${file.type}`, error);
    return { url: '' };
  });
  const attachment: StagedAttachment = {
    file,
    size: file.size,
    fileName: makeUnique(file.name, getStaged(conversationKey)),
    contentType: file.type,
    ...preview,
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

/** Once it is scaled: the file itself is scaled when it is sent. */
async function isSmallEnough(file: File): Promise<boolean> {
  try {
    const { blob } = await autoScale({ contentType: file.type, blob: file });
    if (blob.size < MAX_ATTACHMENT_FILESIZE_BYTES) {
      return true;
    }
    ToastUtils.pushFileSizeErrorAsByte(MAX_ATTACHMENT_FILESIZE_BYTES);
  } catch (error) {
    log.error('Error ensuring that image is properly sized:', error);
    ToastUtils.pushLoadAttachmentFailure((error as Error).message);
  }
  return false;
}

async function makePreview(file: File): Promise<Pick<StagedAttachment, 'url' | 'videoUrl'>> {
  if (isVideoTypeSupported(file.type)) {
    const screenshot = await makeVideoScreenshot(file);
    return { url: URL.createObjectURL(screenshot), videoUrl: URL.createObjectURL(file) };
  }
  if (!isImageTypeSupported(file.type)) {
    return { url: '' };
  }
  // Photos are large: the composer shows a small copy.
  const picture =
    file.type === IMAGE_JPEG
      ? (await autoScaleForThumbnail({ contentType: file.type, blob: file })).blob
      : file;
  return { url: URL.createObjectURL(picture) };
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
