/** Places, stacks, times and closes the toasts of a window. Stands at its root, so that they lie above the dialogs. */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { keyframes, styled } from 'styled-components';
import {
  closeToast,
  getToasts,
  MivraToastType,
  subscribeToToasts,
  type Toast,
} from '../../state/toasts';
import { MivraIconButton } from '../icons';
import { MivraToast } from './MivraToast';
import { appear } from './motion';
import { useSharedHeight } from './use-shared-height';

/** Further ones wait until one of these has gone. */
const MAX_VISIBLE = 5;
const LEAVE_MS = 125;

export function MivraToastContainer() {
  const toasts = useSyncExternalStore(subscribeToToasts, getToasts);
  const stack = useSharedHeight<HTMLDivElement>('--toasts-height');
  return (
    <Stack ref={stack} aria-live="polite">
      {toasts
        .slice(0, MAX_VISIBLE)
        .reverse()
        .map(toast => (
          <ToastItem key={toast.id} toast={toast} />
        ))}
    </Stack>
  );
}

function ToastItem({ toast }: { readonly toast: Toast }) {
  /** By the pointer over it, or the keyboard in it. */
  const [isHeld, setIsHeld] = useState(false);
  const [isLeaving, setIsLeaving] = useState(false);
  const remaining = useRef(toast.autoClose);

  useEffect(() => {
    remaining.current = toast.autoClose;
    setIsLeaving(false);
  }, [toast]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: new content under the same id gets its whole time
  useEffect(() => {
    if (isHeld) {
      return;
    }
    const startedAt = Date.now();
    const timer = setTimeout(() => setIsLeaving(true), remaining.current);
    return () => {
      clearTimeout(timer);
      remaining.current -= Date.now() - startedAt;
    };
  }, [isHeld, toast]);

  useEffect(() => {
    if (isLeaving) {
      const timer = setTimeout(() => closeToast(toast.id), LEAVE_MS);
      return () => clearTimeout(timer);
    }
  }, [isLeaving, toast.id]);

  return (
    <Item
      role={toast.type === MivraToastType.Error ? 'alert' : 'status'}
      className={[toast.type, isLeaving && 'leaving'].filter(Boolean).join(' ')}
      onMouseEnter={() => setIsHeld(true)}
      onMouseLeave={() => setIsHeld(false)}
      onFocus={() => setIsHeld(true)}
      onBlur={() => setIsHeld(false)}
      onClick={() => setIsLeaving(true)}
    >
      <MivraToast {...toast} />
      <CloseButton onClick={() => setIsLeaving(true)} />
    </Item>
  );
}

function CloseButton({ onClick }: { readonly onClick: () => void }) {
  return (
    <CloseBox>
      <MivraIconButton
        iconType="xWithCircle"
        iconSize={20}
        aria-label={i18n('close')}
        onClick={onClick}
      />
    </CloseBox>
  );
}

const Stack = styled.div`
  /* Above whatever the open conversation is answered with, or where that would be, and beside the switches of settings. */
  bottom: anchor(--answer top, 76px);
  inset-inline-end: calc(anchor(--switch start, 8px) + 12px);
  display: flex;
  flex-direction: column;
  gap: 8px;
  max-width: calc(100% - 40px);
  pointer-events: none;
  position: fixed;
  width: 380px;
  z-index: 200;

  &:not(:empty) {
    padding-bottom: 12px;
  }
`;

const comeIn = keyframes`
  from { opacity: 0; translate: var(--outside); }
`;

const Item = styled.div`
  --outside: calc(100% + 20px);
  align-items: center;
  animation: ${comeIn} 0.25s cubic-bezier(0.2, 0.8, 0.2, 1);
  background: var(--color-toast-bg);
  border-radius: 16px;
  box-shadow: 0 12px 32px #0000003d, inset 0 0 0 1px var(--color-mivra-border);
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  gap: 14px;
  min-height: 58px;
  overflow: hidden;
  padding-block: 8px;
  padding-inline: 20px 16px;
  pointer-events: auto;
  position: relative;
  transition: opacity ${LEAVE_MS}ms, translate ${LEAVE_MS}ms;

  &::before {
    bottom: 0;
    content: '';
    inset-inline-start: 0;
    position: absolute;
    top: 0;
    width: 4px;
  }
  &.info::before {
    background: #2f8fff;
  }
  &.success::before {
    background: #00a638;
  }
  &.warning::before {
    background: #f0af13;
  }
  &.error::before {
    background: #ff3e3e;
  }

  &.leaving {
    opacity: 0;
    translate: var(--outside);
  }

  [dir='rtl'] & {
    --outside: calc(-100% - 20px);
  }

  @media (prefers-reduced-motion: reduce) {
    animation: ${appear} 0.1s;

    &.leaving {
      translate: none;
    }
  }
`;

const CloseBox = styled.span`
  align-items: center;
  display: flex;
  flex: none;
  height: 31px;

  button {
    color: var(--color-text-subtle);
  }
`;
