/**
 * Short notices that close by themselves. They have a slot of their own beside the store, since registration shows them
 * too; the toast host draws what lies in it.
 */
import type { TranslationKey } from '../core/page-globals';
import type { MivraIconType } from './look';
import {
  MivraSettingCategory,
  SectionType,
  showLeftPaneSection,
  showSettingsSection,
} from './section';

export enum MivraToastType {
  Info = 'info',
  Success = 'success',
  Warning = 'warning',
  Error = 'error',
}

export interface Toast {
  /** A later toast with the same id takes the place of the one on screen. */
  readonly id: string;
  readonly type: MivraToastType;
  readonly title: string;
  readonly description?: string;
  /** In place of the type's icon. */
  readonly icon?: MivraIconType;
  readonly onToastClick?: () => void;
  /** Milliseconds. */
  readonly autoClose: number;
}

const AUTO_CLOSE_MS = 5000;
/** There is more to read, and something to do. */
const AUTO_CLOSE_WITH_ADVICE_MS = 10_000;

let toasts: readonly Toast[] = [];
const listeners = new Set<() => void>();

/** The toasts on screen, oldest first: the very same list until one comes, changes or goes. */
export const getToasts = (): readonly Toast[] => toasts;

export function subscribeToToasts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The host calls it once the toast's time is over or the user is done with it. */
export function closeToast(id: string): void {
  if (toasts.some(toast => toast.id === id)) {
    change(toasts.filter(toast => toast.id !== id));
  }
}

function show(toast: Omit<Toast, 'autoClose'> & Partial<Toast>): void {
  const shown = { autoClose: AUTO_CLOSE_MS, ...toast };
  change(
    toasts.some(({ id }) => id === shown.id)
      ? toasts.map(other => (other.id === shown.id ? shown : other))
      : [...toasts, shown],
  );
}

function change(changed: readonly Toast[]): void {
  toasts = changed;
  for (const listener of listeners) {
    listener();
  }
}

function pushToastError(id: string, title: string, description?: string): void {
  show({ id, type: MivraToastType.Error, title, description });
}

function pushToastWarning(id: string, title: string, description?: string): void {
  show({ id, type: MivraToastType.Warning, title, description });
}

/** `delay` is in milliseconds. */
function pushToastInfo(
  id: string,
  title: string,
  description?: string,
  onToastClick?: () => void,
  delay?: number,
): void {
  const toast = { id, type: MivraToastType.Info, title, description, onToastClick };
  if (delay) {
    setTimeout(show, delay, toast);
  } else {
    show(toast);
  }
}

function pushToastSuccess(
  id: string,
  title: string,
  description?: string,
  icon?: MivraIconType,
): void {
  show({ id, type: MivraToastType.Success, title, description, icon });
}

function openPrivacySettings(): void {
  globalThis.inboxStore?.dispatch(showLeftPaneSection(SectionType.Settings));
  // The section opens with another page.
  globalThis.inboxStore?.dispatch(showSettingsSection(MivraSettingCategory.Privacy));
}

/** A toast that always says the same. Its id is the key of its title, unless it has one of its own. */
const fixed =
  (
    push: typeof pushToastError,
    title: TranslationKey,
    { id = title, description }: { id?: string; description?: TranslationKey } = {},
  ) =>
  (): void =>
    push(id, i18n(title), description && i18n(description));

const FILE_SIZE_UNITS = ['kB', 'MB', 'GB'];

function pushFileSizeError(limit: number | string, units: string): void {
  pushToastError('fileSizeWarning', i18n('fileSizeWarning'), `Max size: ${limit} ${units}`);
}

function pushFileSizeErrorAsByte(bytesCount: number): void {
  let limit = bytesCount / 1000;
  let unit = 0;
  while (limit >= 1000 && unit < FILE_SIZE_UNITS.length - 1) {
    limit /= 1000;
    unit += 1;
  }
  pushFileSizeError(limit, FILE_SIZE_UNITS[unit] ?? '');
}

export const ToastUtils = {
  pushToastError,
  pushToastWarning,
  pushToastInfo,
  pushToastSuccess,
  openPrivacySettings,

  pushLoadAttachmentFailure(message?: string): void {
    const text = i18n('unableToLoadAttachment');
    pushToastError('unableToLoadAttachment', message ? `${text} ${message}` : text);
  },
  pushFileSizeError,
  pushFileSizeErrorAsByte,
  pushMultipleNonImageError: fixed(pushToastError, 'cannotMixImageAndNonImageAttachments'),
  pushCannotMixError: fixed(pushToastError, 'oneNonImageAtATimeToast'),
  pushMaximumAttachmentsError: fixed(pushToastError, 'maximumAttachments'),
  pushMessageBodyMissing: fixed(pushToastError, 'messageBodyMissing'),
  pushMessageNotSaved: fixed(pushToastError, 'messageNotSaved'),
  pushNotDeleted: fixed(pushToastError, 'notDeleted'),
  pushDiskFull(): void {
    show({
      id: 'diskFull',
      type: MivraToastType.Error,
      title: i18n('databaseDiskFull'),
      autoClose: AUTO_CLOSE_WITH_ADVICE_MS,
    });
  },
  pushRecordingFailed: fixed(pushToastError, 'recordingFailed'),
  pushUserBanFailure: fixed(pushToastError, 'userBanFailed'),
  pushUserUnbanFailure: fixed(pushToastError, 'userUnbanFailed'),
  pushMessageDeleteForbidden: fixed(pushToastError, 'messageDeletionForbidden'),
  pushUnableToCall: fixed(pushToastError, 'unableToCallTitle', {
    id: 'unableToCall',
    description: 'unableToCall',
  }),
  pushCallFailed: fixed(pushToastError, 'callFailed'),
  pushOriginalNotFound: fixed(pushToastError, 'originalMessageNotFound'),
  pushTooManyMembers: fixed(pushToastError, 'secretGroupMaxSize', { id: 'tooManyMembers' }),
  pushYouLeftTheGroup: fixed(pushToastError, 'youLeftTheGroup'),
  pushInvalidPubKey: fixed(pushToastError, 'invalidPubkeyFormat', { id: 'invalidPubKey' }),
  pushInvalidMivraId: fixed(pushToastError, 'invalidMivraId'),
  pushNoMediaUntilApproved: fixed(pushToastError, 'noMediaUntilApproved'),
  pushMustBeApproved: fixed(pushToastError, 'mustBeApproved'),
  pushNoContactUntilApproved: fixed(pushToastError, 'noContactUntilApproved'),

  someDeletionsFailed: () => pushToastWarning('deletionError', 'Deletion error'),
  pushCannotRemoveCreatorFromGroup: fixed(pushToastWarning, 'cannotRemoveCreatorFromGroup', {
    description: 'cannotRemoveCreatorFromGroupDesc',
  }),
  pushFailedToAddAsModerator: fixed(pushToastWarning, 'failedToAddAsModerator'),
  pushFailedToRemoveFromModerator: fixed(pushToastWarning, 'failedToRemoveFromModerator'),
  pushNoCameraFound: fixed(pushToastWarning, 'noCameraFound'),
  pushNoAudioInputFound: fixed(pushToastWarning, 'noAudioInputFound'),
  pushNoAudioOutputFound: fixed(pushToastWarning, 'noAudioOutputFound'),

  pushRestartNeeded: fixed(pushToastInfo, 'spellCheckDirty', { id: 'restartNeeded' }),
  pushAlreadyMemberOpenGroup: fixed(pushToastInfo, 'publicChatExists'),
  pushedMissedCall(conversationName: string): void {
    pushToastInfo('missedCall', i18n('callMissedTitle'), i18n('callMissed', conversationName));
  },
  pushedMissedCallNotApproved(displayName: string): void {
    pushToastInfo(
      'missedCall',
      i18n('callMissedTitle'),
      i18n('callMissedNotApproved', displayName),
    );
  },
  pushedMissedCallCauseOfPermission(conversationName: string): void {
    show({
      id: 'missedCallPermission',
      type: MivraToastType.Info,
      title: i18n('callMissedTitle'),
      description: i18n('callMissedCausePermission', conversationName),
      onToastClick: openPrivacySettings,
      autoClose: AUTO_CLOSE_WITH_ADVICE_MS,
    });
  },
  pushVideoCallPermissionNeeded(): void {
    pushToastInfo(
      'videoCallPermissionNeeded',
      i18n('cameraPermissionNeededTitle'),
      i18n('cameraPermissionNeeded'),
      openPrivacySettings,
    );
  },
  pushAudioPermissionNeeded(): void {
    pushToastInfo(
      'audioPermissionNeeded',
      i18n('audioPermissionNeededTitle'),
      i18n('audioPermissionNeeded'),
      openPrivacySettings,
    );
  },
  pushMessageRequestPending: fixed(pushToastInfo, 'messageRequestPending'),
  pushUnblockToSend: fixed(pushToastInfo, 'unblockToSend'),
  pushUnblockToSendGroup: fixed(pushToastInfo, 'unblockGroupToSend'),
  pushOnlyAdminCanRemove: fixed(pushToastInfo, 'onlyAdminCanRemoveMembers', {
    description: 'onlyAdminCanRemoveMembersDesc',
  }),

  pushCopiedToClipBoard: fixed(pushToastSuccess, 'copiedToClipboard'),
  pushUserCopySuccess: () => pushToastSuccess('copied', i18n('copiedToClipboard')),
  pushUserBanSuccess: fixed(pushToastSuccess, 'userBanned'),
  pushUserUnbanSuccess: fixed(pushToastSuccess, 'userUnbanned'),
  pushDeleted(messageCount: number): void {
    pushToastSuccess('deleted', i18n('deleted', String(messageCount)), undefined, 'check');
  },
  pushUserAddedToModerators: fixed(pushToastSuccess, 'userAddedToModerators'),
  pushUserRemovedFromModerators: fixed(pushToastSuccess, 'userRemovedFromModerators'),
};
