/** Asks once whether pasted links may get previews: fetching one tells the linked site of us. */
import { settings } from '../../data/settings';
import { askToConfirm, closeConfirmation } from '../../state/confirmation';
import { MivraButtonColor } from '../../state/look';

export function showLinkSharingConfirmationModalDialog(
  event: Pick<ClipboardEvent, 'clipboardData'>,
): void {
  const text = event.clipboardData?.getData('text') ?? '';
  if (!isURL(text) || settings.linkPreviews.get() || settings.wasAskedForLinkPreviews.get()) {
    return;
  }
  askToConfirm({
    title: i18n('linkPreviewsTitle'),
    message: i18n('linkPreviewsConfirmMessage'),
    okTheme: MivraButtonColor.Danger,
    isUnasked: true,
    onClickOk: () => settings.linkPreviews.set(true),
    onClickClose: () => {
      closeConfirmation();
      return settings.wasAskedForLinkPreviews.set(true);
    },
  });
}

const MAX_URL_LENGTH = 2083;

const BYTE = '(?:1?\\d{1,2}|2[0-4]\\d|25[0-5])';
const IP_ADDRESS = `(?:[1-9]\\d?|1\\d\\d|2[01]\\d|22[0-3])\\.${BYTE}\\.${BYTE}\\.(?:1?\\d{1,2}|2[0-4]\\d|25[0-4])`;
const LETTER = 'a-z\\u00a1-\\uffff';
const LABEL = `[${LETTER}\\d]+(?:-[${LETTER}\\d]+)*`;
const HOST = `(?:${IP_ADDRESS}|(?:${LABEL}\\.)+[${LETTER}]{2,}|localhost)`;
const URL_PATTERN = new RegExp(
  `^(?:https?|ftp)://(?:\\S+@)?${HOST}(?::\\d{2,5})?(?:[/?#]\\S*)?$`,
  'i',
);

/** Whether the whole text is the address of something on the web. */
export const isURL = (text: string): boolean =>
  text.length < MAX_URL_LENGTH && URL_PATTERN.test(text);
