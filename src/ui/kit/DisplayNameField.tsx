/** Where the user types the name that others see. What a name can't have is dropped, and a note beneath says so. */
import { type ReactNode, useState } from 'react';
import { styled } from 'styled-components';
import { sanitizeMivraUsername } from '../../core/encoding';
import { Field } from './MivraInput';
import { putText } from './put-text';

interface Props {
  readonly name: string;
  readonly placeholder: string;
  readonly maxLength: number;
  readonly className?: string;
  /** What stands behind the name. */
  readonly children?: ReactNode;
  readonly onChange: (name: string) => void;
  readonly onEnter?: () => void;
}

export function DisplayNameField({
  name,
  placeholder,
  maxLength,
  className,
  children,
  onChange,
  onEnter,
}: Props) {
  const [hasDropped, setHasDropped] = useState(false);
  return (
    <div className={className}>
      <Field>
        <input
          value={name}
          // biome-ignore lint/a11y/noAutofocus: nothing else is asked for where it stands
          autoFocus
          required
          maxLength={maxLength}
          placeholder={placeholder}
          aria-label={placeholder}
          onChange={({ target }) => {
            const kept = dropFromTyped(target.value, name);
            setHasDropped(hasDropped || kept !== target.value);
            putText(target, kept);
            onChange(kept);
          }}
          onKeyDown={event => {
            if (onEnter && event.key === 'Enter' && !event.nativeEvent.isComposing) {
              // The focus may go to a button now, which the key would press.
              event.preventDefault();
              onEnter();
            }
          }}
        />
        {children}
      </Field>
      {hasDropped && <Note role="alert">{i18n('displayNameCharacters')}</Note>}
    </div>
  );
}

/** What stood there `before` stays: other programs allow more letters. */
function dropFromTyped(typed: string, before: string): string {
  const [letters, old] = [[...typed], [...before]];
  let start = 0;
  while (start < letters.length && letters[start] === old[start]) {
    start += 1;
  }
  let end = letters.length;
  for (let i = old.length; end > start && i > start && letters[end - 1] === old[i - 1]; i -= 1) {
    end -= 1;
  }
  return [
    ...letters.slice(0, start),
    sanitizeMivraUsername(letters.slice(start, end).join('')),
    ...letters.slice(end),
  ].join('');
}

const Note = styled.p`
  color: var(--color-text-subtle);
  font-size: 13px;
  margin: 8px 0 0;
  text-wrap: balance;
`;
