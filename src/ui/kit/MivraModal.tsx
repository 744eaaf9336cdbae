/** A small dialog that closes by itself: on Escape, on a press beside it, or by its exit icon. */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { styled } from 'styled-components';
import { MivraIconButton } from '../icons';
import { Box, Header, type HeaderIconButton, Layer } from './MivraWrapperModal';
import { leaveSlowly } from './motion';
import { getTopDialog, useDialog } from './use-dialog';
import { isEscape, useWindowKey } from './use-window-key';

interface Props {
  readonly title: string;
  readonly showHeader?: boolean;
  readonly showExitIcon?: boolean;
  readonly headerIconButtons?: readonly HeaderIconButton[];
  readonly onClose?: () => void;
  readonly children: ReactNode;
}

export function MivraModal({ onClose, ...props }: Props) {
  const [isVisible, setIsVisible] = useState(true);
  function close() {
    setIsVisible(false);
    onClose?.();
  }
  return isVisible && <OpenModal {...props} onClose={close} />;
}

function OpenModal({
  title,
  showHeader = true,
  showExitIcon = true,
  headerIconButtons = [],
  onClose,
  children,
}: Props & { readonly onClose: () => void }) {
  const dialog = useDialog();
  const { ref: box } = dialog;
  /** What is done in a dialog that covers this one is no answer to it. */
  const isOnTop = () => getTopDialog() === box.current;
  useWindowKey(event => isEscape(event) && isOnTop() && onClose(), 'keyup');
  const closeBeside = useEffectEvent(({ target }: MouseEvent) => {
    if (isOnTop() && !box.current?.contains(target as Node)) {
      onClose();
    }
  });
  useEffect(() => {
    const listen = (event: MouseEvent) => closeBeside(event);
    document.addEventListener('mousedown', listen);
    return () => document.removeEventListener('mousedown', listen);
  }, []);

  return (
    <Layer ref={leaveSlowly}>
      <Box {...dialog} aria-label={title}>
        {showHeader && (
          <TitleRow>
            {showExitIcon && (
              <MivraIconButton
                iconType="exit"
                iconSize="small"
                aria-label={i18n('close')}
                onClick={onClose}
              />
            )}
            <h3>{title}</h3>
            {headerIconButtons.map(button => (
              <MivraIconButton key={button['aria-label']} iconSize="large" {...button} />
            ))}
          </TitleRow>
        )}
        {children}
      </Box>
    </Layer>
  );
}

const TitleRow = styled(Header)`
  align-items: center;
`;
