/** A small dialog that closes by itself: on Escape, on a press beside it, or by its exit icon. */
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { MivraIconButton } from '../icons';
import { useDialogFocus } from './dialog-focus';
import { Box, Header, type HeaderIconButton, Layer } from './MivraWrapperModal';
import { leaveSlowly } from './motion';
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
  return (
    isVisible && (
      <OpenModal
        {...props}
        onClose={() => {
          setIsVisible(false);
          onClose?.();
        }}
      />
    )
  );
}

function OpenModal({
  title,
  showHeader = true,
  showExitIcon = true,
  headerIconButtons = [],
  onClose,
  children,
}: Props & { readonly onClose: () => void }) {
  const box = useRef<HTMLDivElement>(null);
  const titleId = useId();
  useDialogFocus(box);
  useWindowKey(event => isEscape(event) && onClose(), 'keyup');
  const close = useRef(onClose);
  useEffect(() => {
    const closeBeside = (event: MouseEvent) => {
      if (event.target instanceof Node && !box.current?.contains(event.target)) {
        close.current();
      }
    };
    document.addEventListener('mousedown', closeBeside);
    return () => document.removeEventListener('mousedown', closeBeside);
  }, []);

  return (
    <Layer ref={leaveSlowly}>
      <Box
        ref={box}
        role="dialog"
        aria-modal="true"
        aria-labelledby={showHeader ? titleId : undefined}
        aria-label={showHeader ? undefined : title}
        tabIndex={-1}
      >
        {showHeader && (
          <Header>
            {showExitIcon && (
              <MivraIconButton
                iconType="exit"
                iconSize="small"
                aria-label={i18n('close')}
                onClick={onClose}
              />
            )}
            <h3 id={titleId}>{title}</h3>
            {headerIconButtons.map(button => (
              <MivraIconButton key={button.iconType} iconSize="large" {...button} />
            ))}
          </Header>
        )}
        {children}
      </Box>
    </Layer>
  );
}
