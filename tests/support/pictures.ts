/** Attachments as screens get them, and pictures for them. */
import type { PropsForAttachment } from '../../src/state/message-props';

/** A photo that is not there yet, unless it says otherwise. */
export function makeAttachment(props: Partial<PropsForAttachment> = {}): PropsForAttachment {
  return {
    contentType: 'image/jpeg',
    size: 1,
    fileSize: '1 B',
    width: 400,
    height: 300,
    url: '',
    path: props.url && 'path',
    isVoiceMessage: false,
    pending: false,
    error: false,
    screenshot: null,
    thumbnail: props.url ? { url: props.url } : null,
    ...props,
  };
}

/** Hills at different times of the day. */
export function drawPicture(step: number): string {
  const hue = (step * 67 + 20) % 360;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 300" width="400" height="300">
    <rect width="400" height="300" fill="hsl(${hue} 70% 72%)"/>
    <circle cx="${90 + step * 40}" cy="90" r="34" fill="hsl(${hue + 40} 90% 88%)"/>
    <path d="M0 210 90 120l80 70 90-110 140 130v90H0z" fill="hsl(${hue + 10} 35% 45%)"/>
    <path d="M0 250q100-60 200-20t200-20v90H0z" fill="hsl(${hue + 20} 40% 28%)"/>
  </svg>`;
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}
