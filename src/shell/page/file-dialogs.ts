/** The system's dialogs for files that enter and leave the program. */
import { request } from './connection';

/** Gives false when the user changed their mind. */
export async function saveFile(content: Blob, proposedName: string): Promise<boolean> {
  const bytes = new Uint8Array(await content.arrayBuffer());
  return request('saveFile', toFileName(proposedName), bytes);
}

/** Of the given types and extensions. Needs a click, a few seconds old at most. Gives nothing when the user changed their mind. */
export function pickFile(accept: string): Promise<File | undefined> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept });
  return new Promise(resolve => {
    input.addEventListener('change', () => resolve(input.files?.[0]));
    input.addEventListener('cancel', () => resolve(undefined));
    input.click();
  });
}

/** The name may come from anybody. It names a file, never a place. */
export function toFileName(proposedName: string): string {
  const name = proposedName.replace(/^.*[\\/]/s, '').replace(/\p{Cc}/gu, '');
  return /^\.{0,2}$/.test(name) ? 'file' : name;
}
