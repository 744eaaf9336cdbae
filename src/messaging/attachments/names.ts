/** Names of files as users see them. */
import { format } from 'date-fns';
import type { AttachmentRecord } from '../../data/message-record';

type Named = Pick<AttachmentRecord, 'fileName' | 'contentType'>;

/**
 * What a file is called when the user saves it. The name may be a sender's: whoever writes the file must not trust it. The index
 * tells apart the nameless files of one message.
 */
export function getSuggestedFilename(
  attachment: Named,
  timestamp?: number,
  index?: number,
): string {
  const { fileName } = attachment;
  const extension = getFileExtension(attachment);
  const ending = extension ? `.${replaceUnicodeV2(extension)}` : '';
  if (fileName && fileName.length > 3) {
    // Recordings are sent without an ending, and few systems would open such a file.
    return fileName.includes('.') ? fileName : fileName + ending;
  }
  const time = timestamp ? format(timestamp, '-yyyy-MM-dd-HHmmss') : '';
  const number = index ? `_${String(index).padStart(3, '0')}` : '';
  return `mivra-attachment${time}${number}${ending}`;
}

function getFileExtension({ fileName, contentType }: Named): string | undefined {
  if (!contentType || contentType === 'text/plain' || contentType.startsWith('application')) {
    return afterLastDot(fileName);
  }
  return contentType === 'video/quicktime' ? 'mov' : contentType.split('/')[1];
}

/** For the picture of a file. */
export function getExtensionForDisplay({ fileName, contentType }: Named): string | undefined {
  return afterLastDot(fileName) || /\/(.*)/s.exec(contentType ?? '')?.[1];
}

function afterLastDot(fileName: string | null | undefined): string | undefined {
  return fileName?.includes('.') ? fileName.slice(fileName.lastIndexOf('.') + 1) : undefined;
}

/** Marks that change the direction of the text after them: "photo\u202Egpj.exe" would read as a picture's name. */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069\u200E\u200F\u061C]/g;

export const replaceUnicodeV2 = (fileName: string) => fileName.replace(DIRECTION_MARKS, '\uFFFD');
