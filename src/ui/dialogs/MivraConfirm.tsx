/** Asks before something happens. Whoever wants it fills the store's confirm slot. */
import { useRef, useState } from 'react';
import { styled } from 'styled-components';
import { log } from '../../core/log';
import { tellIfDiskIsFull } from '../../messaging/conversations/full-disk';
import { useConversationUsernameOrShorten, useIsMe } from '../../state/hooks';
import type { Closable, ConfirmModalProps } from '../../state/modals';
import { MivraIcon } from '../icons';
import { DeclineMessageRequest } from '../icons/pictures/DeclineMessageRequest';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { MivraHtmlRenderer } from '../kit/MivraHtmlRenderer';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { oneLine, SpacerLG } from '../kit/Text';
import { useEnter } from '../kit/use-enter';

const pictures = {
  declineRequest: <DeclineMessageRequest iconSize={30} />,
  leaveGroup: <MivraIcon iconType="leaveGroup" iconSize={30} iconColor="var(--red-word)" />,
};

const WARNINGS = new Set(['warning', 'warningCircle']);

export function MivraConfirm({
  title,
  message = '',
  messageSub,
  okText,
  okTheme,
  okIcon,
  onClickOk,
  closeAfterInput = true,
  btndisable = false,
  isUnasked = false,
  cancelText,
  closeTheme,
  cancelIcon,
  hideCancel,
  onClickCancel,
  onClickClose,
  showExitIcon,
  iconShow,
  mivraIcon,
  iconSize,
  customIcon,
  picture,
  conversationId,
  onClose,
}: ConfirmModalProps & Closable) {
  const [isBusy, setIsBusy] = useState(false);
  /** Changes at once, where the state waits for the next drawing. */
  const isRunning = useRef(false);

  async function confirm() {
    if (isRunning.current) {
      return;
    }
    if (onClickOk) {
      isRunning.current = true;
      setIsBusy(true);
      try {
        await onClickOk();
      } catch (error) {
        log.warn('The action of a confirm dialog failed:', error);
        tellIfDiskIsFull(error);
      }
      setIsBusy(false);
      isRunning.current = false;
    }
    if (closeAfterInput) {
      onClose();
    }
  }

  useEnter(() => {
    if (!isUnasked && !btndisable) {
      confirm();
    }
  });

  return (
    <MivraWrapperModal
      // Some questions are English in every language.
      title={<bdi>{title}</bdi>}
      showHeader={Boolean(title)}
      showExitIcon={showExitIcon}
      onClose={onClickClose}
      iconShow={iconShow || conversationId !== undefined}
      customIcon={
        mivraIcon && (iconSize || !customIcon) ? (
          <MivraIcon
            iconType={mivraIcon}
            iconSize={iconSize || 30}
            iconColor={WARNINGS.has(mivraIcon) ? '#f0af13' : undefined}
            fillRule="evenodd"
            clipRule="evenodd"
          />
        ) : (
          customIcon ||
          (picture && pictures[picture]) ||
          (conversationId && <Avatar size={AvatarSize.L} pubkey={conversationId} />)
        )
      }
      isloading={isBusy}
      okButton={{
        text: okText,
        color: okTheme,
        disabled: btndisable,
        iconType: okIcon?.icon,
        iconSize: okIcon?.size,
        onClickOkHandler: confirm,
      }}
      cancelButton={{
        status: !hideCancel,
        text: cancelText || i18n('cancel'),
        color: closeTheme,
        iconType: cancelIcon?.icon,
        iconSize: cancelIcon?.size,
        onClickCancelHandler: () => {
          onClickCancel?.();
          onClickClose?.();
          onClose();
        },
      }}
    >
      {!title && <SpacerLG />}
      {conversationId && <Name conversationId={conversationId} />}
      <Message $isSubdued={!messageSub}>
        <MivraHtmlRenderer tag="bdi" html={message} />
      </Message>
      {messageSub && (
        <SubMessage>
          <MivraHtmlRenderer html={messageSub} />
        </SubMessage>
      )}
    </MivraWrapperModal>
  );
}

function Name({ conversationId }: { readonly conversationId: string }) {
  const name = useConversationUsernameOrShorten(conversationId);
  return <Subject dir="auto">{useIsMe(conversationId) ? i18n('noteToSelf') : name}</Subject>;
}

const Subject = styled.b`
  display: block;
  font-weight: 500;
  margin-bottom: 4px;
  ${oneLine}
`;

const Message = styled.div<{ $isSubdued: boolean }>`
  color: var(${({ $isSubdued }) => ($isSubdued ? '--color-text-subtle' : '--color-text')});
`;

const SubMessage = styled.div`
  color: var(--color-text-subtle);
  font-size: 13px;
  margin-top: 10px;
  text-align: center;
`;
