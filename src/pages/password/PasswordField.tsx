/** The field for the password, with a button that shows what was typed. */
import { type RefObject, useRef } from 'react';
import { MAX_PASSWORD_LENGTH } from '../../core/password-rules';
import { EyeIcon } from './pictures';

interface Props {
  readonly field: RefObject<HTMLInputElement | null>;
  readonly isMasked: boolean;
  readonly onMask: (isMasked: boolean) => void;
  readonly onEnter: () => void;
}

export function PasswordField({ field, isMasked, onMask, onEnter }: Props) {
  /** In the field: Enter also comes up there after it went down on a button that leads back to it. */
  const isEnterDown = useRef(false);

  return (
    <div className="password-field">
      <input
        ref={field}
        id="password-prompt-input"
        type={isMasked ? 'password' : 'text'}
        placeholder="Enter password"
        maxLength={MAX_PASSWORD_LENGTH}
        onKeyDown={event => {
          isEnterDown.current = event.key === 'Enter';
        }}
        onKeyUp={event => {
          if (event.key === 'Enter' && isEnterDown.current) {
            isEnterDown.current = false;
            onEnter();
          }
        }}
      />
      <button
        type="button"
        aria-label={i18n('showPassword')}
        aria-pressed={!isMasked}
        onClick={() => onMask(!isMasked)}
      >
        <EyeIcon isClosed={!isMasked} />
      </button>
    </div>
  );
}
