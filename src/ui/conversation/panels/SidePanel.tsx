/** The frame of what opens at the right edge of a conversation. It takes the keyboard's focus, and gives it back. */
import { type ReactNode, useEffect, useRef } from 'react';
import { styled } from 'styled-components';
import { MivraIconButton } from '../../icons';
import { useEscape } from '../../kit/use-escape';
import { useFocusReturn } from '../../kit/use-focus-return';

interface Props {
  readonly title: string;
  readonly onClose: () => void;
  /** With it the panel shows a page of its own, which leads back. */
  readonly onBack?: () => void;
  /** Ends what is under way in the panel, which then stays. */
  readonly onCancel?: () => void;
  readonly children: ReactNode;
}

export function SidePanel({ title, onClose, onBack, onCancel, children }: Props) {
  const panel = useRef<HTMLElement>(null);
  useFocusReturn();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins at its head
  useEffect(() => {
    panel.current?.focus();
    panel.current?.scrollTo({ top: 0 });
  }, [title]);
  useEscape(({ target }) => {
    // Not the element that has the focus now: the message editor has just lost it to the same key.
    if (target === document.body || panel.current?.contains(target as Node)) {
      (onBack ?? onCancel ?? onClose)();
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
  margin-block: 10px;
  margin-inline: 0 10px;
  outline: 0;
  overflow-y: auto;
  width: clamp(300px, 25cqw, 420px);

  /* The messages would have no room beside it. */
  @container (width < 1100px) {
    /* Also over their scroll bar. */
    box-shadow: 0 0 0 10px var(--color-inbox-background);
    inset: 0;
    margin-inline-start: 10px;
    position: absolute;
    width: auto;
    z-index: 50;
  }
`;

const Head = styled.header`
  align-items: center;
  background: inherit;
  display: flex;
  flex: none;
  gap: 10px;
  padding: 16px 16px 10px;
  position: sticky;
  top: 0;
  z-index: 1;

  h3 {
    flex: 1;
    font-size: var(--font-size-h3);
    margin: 0;
  }
`;
