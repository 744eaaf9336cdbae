/** Asks for the name that others see. */
import { MAX_USERNAME_LENGTH } from '../../core/constants';
import { DisplayNameField } from '../kit/DisplayNameField';
import { Stack, TitleWithBack, WideButton } from './layout';

interface Props {
  readonly title: string;
  readonly buttonText: string;
  readonly displayName: string;
  readonly onChange: (displayName: string) => void;
  readonly onBack: () => void;
  readonly onSubmit: () => void;
}

export function RegistrationUserDetails({
  title,
  buttonText,
  displayName,
  onChange,
  onBack,
  onSubmit,
}: Props) {
  return (
    <Stack>
      <TitleWithBack onBack={onBack}>{title}</TitleWithBack>
      <DisplayNameField
        name={displayName}
        placeholder={i18n('enterDisplayName')}
        maxLength={MAX_USERNAME_LENGTH}
        onChange={onChange}
        onEnter={onSubmit}
      />
      <WideButton text={buttonText} disabled={!displayName} onClick={onSubmit} />
    </Stack>
  );
}
