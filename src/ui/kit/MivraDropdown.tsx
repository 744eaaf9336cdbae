/** A row that opens a list of actions below itself. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { MivraIcon, type MivraIconType } from '../icons';

export enum MivraDropDownItemType {
  Default = 'default',
  Danger = 'danger',
}

interface ItemProps {
  /** Unique within a list. */
  readonly content: string;
  readonly icon?: MivraIconType;
  readonly type?: MivraDropDownItemType;
  readonly active?: boolean;
  readonly onClick?: () => void;
}

interface Props {
  readonly label: string;
  readonly options: readonly ItemProps[];
  readonly labelIcon?: MivraIconType;
  /** Only how it starts. */
  readonly expanded?: boolean;
}

export function MivraDropdown({ label, options, labelIcon, expanded = false }: Props) {
  const [isOpen, setIsOpen] = useState(expanded);
  return (
    <Box>
      <Row type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {labelIcon && (
          <MivraIcon iconType={labelIcon} iconSize={18} fillRule="evenodd" clipRule="evenodd" />
        )}
        <span>{label}</span>
        <MivraIcon iconType="chevron" iconSize="small" iconRotation={isOpen ? 180 : 0} />
      </Row>
      {isOpen && (
        <List>
          {options.map(option => (
            <MivraDropdownItem
              key={option.content}
              {...option}
              onClick={() => {
                setIsOpen(false);
                option.onClick?.();
              }}
            />
          ))}
        </List>
      )}
    </Box>
  );
}

export function MivraDropdownItem({
  content,
  icon,
  type = MivraDropDownItemType.Default,
  active,
  onClick,
}: ItemProps) {
  return (
    <Row
      type="button"
      className={[type, active && 'active'].filter(Boolean).join(' ')}
      onClick={event => {
        event.stopPropagation();
        onClick?.();
      }}
    >
      {icon && <MivraIcon iconType={icon} iconSize="small" />}
      <span>{content}</span>
    </Row>
  );
}

const Box = styled.div`
  position: relative;
`;

const List = styled.div`
  background: var(--color-confirm-modal-inner-bg);
  border-radius: 16px;
  box-shadow: 0 12px 32px #0000003d;
  left: 0;
  max-height: 40vh;
  overflow-y: auto;
  padding: 8px;
  position: absolute;
  right: 0;
  top: calc(100% + 4px);
  z-index: 10;
`;

const Row = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 10px;
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  font: inherit;
  gap: 10px;
  min-height: 38px;
  padding: 6px 10px;
  text-align: start;
  transition: background-color var(--default-duration);
  width: 100%;

  span {
    flex: 1;
  }
  &.danger {
    color: var(--red-word);
  }
  &:hover,
  &.active {
    background: var(--color-clickable-hovered);
  }
  &:focus-visible {
    outline-offset: -2px;
  }
`;
