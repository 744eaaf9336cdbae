/** The recovery phrase: whoever has it has the account, and nothing else brings it back. */
import { Data } from '../../data/data';
import { getCurrentRecoveryPhrase } from '../../data/item-store';
import { recoveryPhraseModal } from '../../state/modals';
import {
  MivraSettingCategory,
  SectionType,
  showLeftPaneSection,
  showSettingsSection,
} from '../../state/section';
import { disableRecoveryPhrasePrompt } from '../../state/user-config';
import { copyBodyToClipboard } from './copy-text';

/** Where there is a password, the page of the settings asks for it first. */
export async function revealRecoveryPhrase(): Promise<void> {
  if (await Data.getPasswordHash()) {
    globalThis.inboxStore?.dispatch(showLeftPaneSection(SectionType.Settings));
    globalThis.inboxStore?.dispatch(showSettingsSection(MivraSettingCategory.RecoverySeed));
  } else {
    globalThis.inboxStore?.dispatch(recoveryPhraseModal({}));
  }
}

export async function copyRecoveryPhrase(): Promise<void> {
  await copyBodyToClipboard(getCurrentRecoveryPhrase() ?? '');
  noteRecoveryPhraseIsCopied();
}

/** Whoever has done so is not asked to save it any more. */
export const noteRecoveryPhraseIsCopied = () =>
  globalThis.inboxStore?.dispatch(disableRecoveryPhrasePrompt());
