/** Leads to a section of the program. */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { styled } from 'styled-components';
import { MivraIcon, type MivraIconType } from '../icons';

/**
 * Type and class name are left out because the button sets them itself. Whatever else a button
 * takes, a ref or handlers included, goes through to the element.
 */
interface Props extends Omit<ComponentPropsWithRef<'button'>, 'type' | 'className'> {
  readonly icon: MivraIconType;
  readonly label: string;
  readonly isFocused: boolean;
  readonly children?: ReactNode;
}

export function SectionButton({ icon, label, isFocused, children, ...rest }: Props) {
  // The rest is spread first, so what follows wins over it. A section without focus gets
  // undefined, which leaves the attribute out instead of writing "false".
  return (
    <Control
      {...rest}
      type="button"
      aria-label={label}
      aria-current={isFocused || undefined}
      className={isFocused ? 'focused' : undefined}
    >
      <MivraIcon iconType={icon} iconSize={31} />
      {children}
    </Control>
  );
}

/** There the rail has to save room. */
export const LOW_WINDOW = '@container (height < 560px)';

/**
 * Only the height gives way in a low window, from 64 to 52 px. The query needs an ancestor that is
 * a size container, otherwise it never matches.
 */
const Control = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 20px;
  color: var(--color-action-btn-icon);
  cursor: pointer;
  display: flex;
  height: 64px;
  justify-content: center;
  padding: 0;
  position: relative;
  transition: background-color var(--default-duration), color var(--default-duration), scale 0.1s;
  width: 64px;

  ${LOW_WINDOW} {
    height: 52px;
  }

  &:hover {
    background: var(--color-action-btn-bg);
  }
  &:active {
    scale: 0.98;
  }
  &.focused {
    background: var(--color-action-btn-bg);
    box-shadow: var(--color-mivra-shadow);
    color: #108d32;
  }
`;
