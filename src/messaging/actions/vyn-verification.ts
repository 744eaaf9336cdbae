/** Links our account to a name of the name service, and sees to it that the name still leads to us. */
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { Storage } from '../../data/item-store';
import { getMivraIDForWuxName } from '../../network/name-service';
import { ToastUtils } from '../../state/toasts';
import { getIsVerifyVynCalled, setIsVerifyVynCalled } from '../../state/vyn-config';
import { getConversationController } from '../conversations/controller';

/** As the user typed it. Empty while no name is linked. */
const OUR_NAME_ITEM = 'ourVynName';

/**
 * Whether the name leads to our account: the one that the user types, else the linked one. That is unlinked when it
 * belongs to another account, but not when nobody can tell. Never fails.
 */
export async function isLinkedMivraIDWithVynForDeamon(typedName?: string): Promise<boolean> {
  const name = typedName || getLinkedName();
  if (!name) {
    return false;
  }
  const tellUser = (text: string) => typedName && ToastUtils.pushToastError('invalid', text);
  if (!navigator.onLine) {
    tellUser('Please check your internet connection');
    return false;
  }
  try {
    const id = await getMivraIDForWuxName(name);
    globalThis.inboxStore?.dispatch(setIsVerifyVynCalled(true));
    if (id === getOurPubKeyStrFromCache()) {
      if (typedName) {
        ToastUtils.pushToastSuccess('success', i18n('vynNameverified'));
      }
      return true;
    }
    // Capitals make no difference.
    if (name.toLowerCase() === getLinkedName().toLowerCase()) {
      await Storage.put(OUR_NAME_ITEM, '');
      await setIsVynHolder(false);
    }
    ToastUtils.pushToastError('invalid', i18n('vynNameAndIDNotMatch'));
  } catch (error) {
    log.warn('Our name of the name service could not be checked:', error);
    tellUser(i18n('failedResolveWux'));
  }
  return false;
}

const getLinkedName = () => Storage.get(OUR_NAME_ITEM, '');

export async function linkVyn(name: string): Promise<void> {
  await Storage.put(OUR_NAME_ITEM, name);
  await setIsVynHolder(true);
}

async function setIsVynHolder(isHolder: boolean): Promise<void> {
  await getConversationController().get(getOurPubKeyStrFromCache())?.setIsVynHolder(isHolder);
}

/** Checks the linked name once in the life of this window, as soon as somebody answers. Gives what ends it. */
export function checkLinkOnceOnline(): () => void {
  const check = () => {
    const store = globalThis.inboxStore;
    if (store && !getIsVerifyVynCalled(store.getState())) {
      isLinkedMivraIDWithVynForDeamon();
    }
  };
  check();
  addEventListener('online', check);
  return () => removeEventListener('online', check);
}
