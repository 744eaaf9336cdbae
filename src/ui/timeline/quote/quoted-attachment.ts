/** How a quote stands for the file that it quotes. */
import {
  isAudio,
  isImageTypeSupported,
  isVideoTypeSupported,
} from '../../../messaging/attachments/kinds';
import type { MivraIconType } from '../../../state/look';
import type { PropsForQuotedAttachment } from '../../../state/message-props';

export type QuotePicture = 'movie' | 'image' | 'microphone' | 'file';

interface AttachmentLook {
  /** In place of a text, if there is none. */
  readonly label?: { readonly icon: MivraIconType; readonly text: string };
  /** Above the text. */
  readonly fileLine?: string;
  /** At the end, unless there is a thumbnail. */
  readonly picture?: QuotePicture;
}

export function describeAttachment(attachment: PropsForQuotedAttachment): AttachmentLook {
  const { contentType, fileName, isVoiceMessage } = attachment;
  if (isVideoTypeSupported(contentType)) {
    return { label: { icon: 'replyPlay', text: fileName || i18n('video') }, picture: 'movie' };
  }
  if (isImageTypeSupported(contentType)) {
    return { label: { icon: 'replyImage', text: fileName || i18n('photo') }, picture: 'image' };
  }
  if (isAudio(contentType)) {
    const label = isVoiceMessage
      ? ({ icon: 'microphone', text: i18n('voiceMessage') } as const)
      : ({ icon: 'replyMicrophone', text: i18n('audio') } as const);
    return { label, picture: 'microphone' };
  }
  return {
    fileLine: fileName || i18n('unnamedFile'),
    picture: contentType === 'application/pdf' ? 'file' : undefined,
  };
}
