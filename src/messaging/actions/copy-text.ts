/** Copies a text and tells so. */
import { clipboard } from '../../shell/page/clipboard';
import { ToastUtils } from '../../state/toasts';

export async function copyBodyToClipboard(text: string): Promise<void> {
  await clipboard.writeText(text);
  ToastUtils.pushCopiedToClipBoard();
}
