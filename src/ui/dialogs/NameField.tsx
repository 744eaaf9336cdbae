/** Where a dialog asks what somebody or something is to be called. */
import { MivraIconButton } from '../icons';
import { Field } from '../kit/MivraInput';
import { putText } from '../kit/put-text';

const MAX_LENGTH = 26;

interface Props {
  readonly name: string;
  readonly placeholder: string;
  readonly onChange: (name: string) => void;
}

export const NameField = ({ name, placeholder, onChange }: Props) => (
  <Field style={{ marginTop: 12 }}>
    <input
      value={name}
      // biome-ignore lint/a11y/noAutofocus: a dialog says where typing begins
      autoFocus
      placeholder={placeholder}
      aria-label={placeholder}
      onChange={({ target }) => {
        const { length } = target.value;
        // An older name may be longer, and can be made shorter.
        if (length <= MAX_LENGTH || length < name.length) {
          onChange(target.value);
        } else {
          putText(target, name);
        }
      }}
    />
    <MivraIconButton
      iconType="exit"
      iconSize={24}
      aria-label={i18n('clear')}
      onClick={() => onChange('')}
    />
  </Field>
);
