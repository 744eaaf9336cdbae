/** Sets, changes and removes the password that opens the program. The main process does the work. */
import type { TranslationKey } from '../../core/page-globals';
import { matchesHash, validatePassword } from '../../core/password-rules';
import { Data } from '../../data/data';
import { setPassword } from '../../shell/page/window-calls';
import type { PasswordParameters } from '../../state/modals';
import { closeToast, ToastUtils } from '../../state/toasts';

type PasswordAction = PasswordParameters['passwordAction'];

/** As typed, without the blanks around it. */
interface Entries {
  /** Of a change and a removal. */
  readonly current: string;
  /** Of a change and a new one. */
  readonly chosen: string;
  readonly repeated: string;
}

/** The toast that told why the last attempt failed. Beside one that tells of success it would raise doubts. */
let lastRefusal = '';

function refuse(id: string, reason: string): false {
  lastRefusal = id;
  ToastUtils.pushToastError(id, reason);
  return false;
}

/** Gives whether it is done. If not, the user has heard why. */
export async function applyPassword(action: PasswordAction, entries: Entries): Promise<boolean> {
  closeToast(lastRefusal);
  const brokenRule = action === 'remove' ? null : validatePassword(entries.chosen);
  if (brokenRule) {
    return refuse('validatePassword', brokenRule);
  }
  const fault = await findFault(action, entries);
  if (fault) {
    return refuse(fault, i18n(fault));
  }
  try {
    await setPassword(
      action === 'remove' ? null : entries.chosen,
      action === 'set' ? null : entries.current,
    );
  } catch (error) {
    return refuse('passwordNotChanged', (error as Error).message);
  }
  tellOfSuccess[action]();
  return true;
}

async function findFault(
  action: PasswordAction,
  { current, chosen, repeated }: Entries,
): Promise<TranslationKey | undefined> {
  if (action === 'set') {
    return chosen === repeated ? undefined : 'setPasswordInvalid';
  }
  if (action === 'remove') {
    return (await isCurrent(current)) ? undefined : 'removePasswordInvalid';
  }
  if (current === chosen || current === repeated) {
    return 'oldPasswordAndNewPasswordSame';
  }
  if (chosen !== repeated) {
    return 'passwordsDoNotMatch';
  }
  return (await isCurrent(current)) ? undefined : 'changePasswordInvalid';
}

async function isCurrent(password: string): Promise<boolean> {
  const hash = await Data.getPasswordHash();
  return !hash || matchesHash(password, hash);
}

const tellOfSuccess: Record<PasswordAction, () => void> = {
  set: () => tell(i18n('setPasswordTitle'), i18n('setPasswordToastDescription'), 'lock'),
  change: () => tell(i18n('changePasswordTitle'), i18n('changePasswordToastDescription'), 'lock'),
  remove: () => tell(i18n('removePasswordTitle'), i18n('removePasswordToastDescription')),
};

const tell = (title: string, description: string, icon?: 'lock') =>
  ToastUtils.pushToastSuccess('setPasswordSuccessToast', title, description, icon);
