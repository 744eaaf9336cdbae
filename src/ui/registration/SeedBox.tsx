/** The recovery phrase, shown or typed, with a button that copies or pastes it. */
import type { ReactNode } from 'react';
import { styled } from 'styled-components';
import { tooltip } from '../kit/TooltipHost';

interface Props {
  readonly children: ReactNode;
  readonly label: string;
  readonly icon: ReactNode;
  readonly onClick: () => void;
}

export function SeedBox({ children, label, icon, onClick }: Props) {
  return (
    <Box>
      {children}
      <button type="button" aria-label={label} {...tooltip(label)} onClick={onClick}>
        {icon}
      </button>
    </Box>
  );
}

const Box = styled.div`
  background: var(--color-recovery-seed-bg);
  border-radius: 16px;
  display: flex;
  gap: 12px;
  padding: 18px;

  p,
  textarea {
    background: none;
    border: 0;
    color: var(--color-text);
    /* Its words are English in every language. */
    direction: ltr;
    flex: 1;
    font: 15px / 1.8 var(--font-mono), monospace;
    margin: 0;
    min-width: 0;
    outline: 0;
    overflow-wrap: anywhere;
    padding: 0;
    resize: none;
    user-select: text;
  }
  textarea {
    /* Six lines: as many as the longest words may need. */
    min-height: 162px;
  }
  &:has(textarea:focus-visible) {
    outline: var(--focus-ring);
    outline-offset: 2px;
  }

  button {
    align-items: center;
    align-self: flex-start;
    background: var(--green-area);
    border: 0;
    border-radius: 12px;
    color: #fff;
    cursor: pointer;
    display: flex;
    flex: none;
    height: 44px;
    justify-content: center;
    transition: background-color var(--default-duration);
    width: 44px;
  }
  button:hover {
    background: var(--color-primary-btn-hover-bg);
  }
`;
