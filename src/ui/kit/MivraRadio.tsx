/** One of several choices, and a group of them. */
import { useEffect, useId, useState } from 'react';
import { styled } from 'styled-components';
import { Flex } from './Flex';

interface RadioProps {
  readonly label: string;
  readonly value: string;
  readonly group?: string;
  readonly active: boolean;
  readonly onClick?: (value: string) => void;
}

export function MivraRadio({ label, value, group = '', active, onClick }: RadioProps) {
  const id = useId();
  const choose = (event: { stopPropagation(): void }) => {
    event.stopPropagation();
    onClick?.(value);
  };
  return (
    <Flex container alignItems="center">
      <Circle
        type="radio"
        id={id}
        name={group}
        value={value}
        checked={active}
        aria-checked={active}
        onClick={event => event.stopPropagation()}
        onChange={choose}
      />
      <Label
        htmlFor={id}
        onClick={event => {
          // Else the circle would report the same click once more.
          event.preventDefault();
          choose(event);
        }}
      >
        {label}
      </Label>
    </Flex>
  );
}

interface GroupProps {
  readonly items: readonly { readonly value: string; readonly label: string }[];
  readonly group: string;
  readonly initialItem: string;
  readonly onClick: (value: string) => void;
}

export function MivraRadioGroup({ items, group, initialItem, onClick }: GroupProps) {
  // Another group may have the same words.
  const name = useId();
  const [selected, setSelected] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: later changes of `initialItem` have no effect
  useEffect(() => setSelected(initialItem), []);

  return (
    <div id={group} role="radiogroup" aria-label={group}>
      {items.map(item => (
        <MivraRadio
          key={item.value}
          {...item}
          group={name}
          active={item.value === selected}
          onClick={value => {
            setSelected(value);
            onClick(value);
          }}
        />
      ))}
    </div>
  );
}

const Circle = styled.input`
  height: 1px;
  margin: 0;
  opacity: 0;
  position: absolute;
  width: 1px;
`;

const Label = styled.label`
  align-items: center;
  border-radius: 8px;
  cursor: pointer;
  display: flex;
  gap: 10px;
  padding: 6px 8px;

  &::before {
    border: 2px solid var(--color-accent);
    border-radius: 50%;
    content: '';
    flex: none;
    height: 14px;
    transition: background-color var(--default-duration);
    width: 14px;
  }

  &:hover::before,
  input:checked + &::before {
    background: var(--color-accent);
  }

  @media (forced-colors: active) {
    input:checked + &::before {
      background: SelectedItem;
    }
  }

  input:focus-visible + & {
    outline: var(--focus-ring);
  }
`;
