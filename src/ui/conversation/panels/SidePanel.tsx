/** The frame of what opens at the right edge of a conversation. It takes the keyboard's focus, and gives it back. */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { styled } from 'styled-components';
import { MivraIconButton } from '../../icons';
import { useEscape } from '../../kit/use-escape';

interface Props {
  readonly title: string;
  readonly onClose: () => void;
  /** With it the panel shows a page of its own, which leads back. */
  readonly onBack?: () => void;
  readonly children: ReactNode;
}

export function SidePanel({ title, onClose, onBack, children }: Props) {
  const panel = useRef<HTMLElement>(null);
  const [previous] = useState(() => document.activeElement);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins at its head
  useEffect(() => panel.current?.focus(), [title]);
  useEffect(
    () => () => {
      // Whoever writes a message meanwhile goes on writing.
      if (document.activeElement === document.body && previous instanceof HTMLElement) {
        previous.focus();
      }
    },
    [previous],
  );
  useEscape(() => {
    const { activeElement, body } = document;
    if (activeElement === body || panel.current?.contains(activeElement)) {
      onClose();
    }
  });

  return (
    <Panel ref={panel} tabIndex={-1} aria-label={title}>
      <Head>
        {onBack && (
          <MivraIconButton
            iconType="KeyboardBackspaceArrow"
            iconSize={24}
            aria-label={i18n('goBack')}
            onClick={onBack}
          />
        )}
        <h3>{title}</h3>
        {!onBack && (
          <MivraIconButton
            iconType="xWithCircle"
            iconSize={24}
            aria-label={i18n('close')}
            onClick={onClose}
          />
        )}
      </Head>
      {children}
    </Panel>
  );
}

const Panel = styled.aside`
  /* Fields would not show on this ground. */
  --color-input-background: var(--color-inbox-background);

  background: var(--color-conversation-list);
  border-radius: 20px;
  display: flex;
  flex: none;
  flex-direction: column;
  margin: 10px 10px 10px 0;
  outline: 0;
  overflow: hidden;
  width: clamp(300px, 25cqw, 420px);

  /* The messages would have no room beside it. */
  @container (width < 1100px) {
    bottom: 0;
    box-shadow: 0 12px 32px #0000003d;
    position: absolute;
    right: 0;
    top: 0;
    z-index: 50;
  }
`;

const Head = styled.header`
  align-items: center;
  display: flex;
  flex: none;
  gap: 10px;
  padding: 16px 16px 10px;

  h3 {
    flex: 1;
    font-size: var(--font-size-h3);
    margin: 0;
  }
`;
