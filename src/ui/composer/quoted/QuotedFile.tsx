/** The file of a quoted message: its thumbnail, or a picture of its kind. */
import type { QuotedAttachmentRecord } from '../../../data/message-record';
import {
  AUDIO_MP3,
  isAudio,
  isImageTypeSupported,
  isVideoTypeSupported,
} from '../../../messaging/attachments/kinds';
import { MivraIcon, type MivraIconType } from '../../icons';
import { Image } from '../../media/Image';

const SIZE = 100;

export function QuotedFile({ file }: { readonly file: QuotedAttachmentRecord }) {
  const { contentType = '', thumbnail } = file;
  const isVideo = isVideoTypeSupported(contentType);
  if (thumbnail?.objectUrl && contentType !== AUDIO_MP3) {
    return (
      <Image
        attachment={thumbnail}
        url={thumbnail.objectUrl}
        alt={i18n(isVideo ? 'videoAttachmentAlt' : 'imageAttachmentAlt')}
        width={SIZE}
        height={SIZE}
        forceSquare
      />
    );
  }
  const icon = getIcon(contentType);
  return icon && <MivraIcon iconType={icon} iconSize="huge" />;
}

function getIcon(contentType: string): MivraIconType | undefined {
  if (isImageTypeSupported(contentType)) {
    return 'gallery';
  }
  if (isVideoTypeSupported(contentType)) {
    return 'video';
  }
  if (isAudio(contentType)) {
    return 'microphone';
  }
  return contentType === 'application/pdf' ? 'document' : undefined;
}
