/** One of several values: a list of radio buttons, drawn as rows. */
import { useId } from 'react';
import { styled } from 'styled-components';
import { UI } from '../../core/constants';

interface Props {
  readonly label: string;
  readonly items: readonly { readonly value: string; readonly label: string }[];
  readonly chosen: string;
  readonly onChoose: (value: string) => void;
  /** The keyboard begins at the chosen one. */
  readonly autoFocus?: boolean;
  readonly className?: string;
}

export function Choices({ label, items, chosen, onChoose, autoFocus, className }: Props) {
  const name = useId();
  return (
    <Group role="radiogroup" aria-label={label} className={className}>
      {items.map(item => (
        <label key={item.value}>
          <input
            type="radio"
            name={name}
            checked={item.value === chosen}
            // biome-ignore lint/a11y/noAutofocus: a dialog says where choosing begins
            autoFocus={autoFocus && item.value === chosen}
            onChange={() => onChoose(item.value)}
          />
          {item.label}
        </label>
      ))}
    </Group>
  );
}

const Group = styled.div`
  label {
    align-items: center;
    border-radius: 12px;
    cursor: pointer;
    display: flex;
    font-size: 15px;
    gap: 16px;
    min-height: 48px;
    padding: 0 18px;
  }
  label:has(:checked) {
    font-weight: 500;
  }

  input {
    appearance: none;
    border: 2px solid var(--color-radio-icon);
    border-radius: 50%;
    cursor: pointer;
    flex: none;
    height: 20px;
    margin: 0 2px;
    padding: 3px;
    width: 20px;
  }
  input:checked {
    background: ${UI.COLORS.GREEN} content-box;
    border-color: ${UI.COLORS.GREEN};

    @media (forced-colors: active) {
      background: SelectedItem content-box;
    }
  }
`;
