/** Asks for the recovery phrase of an account. */
import { normalizePhrase } from '../../core/recovery-phrase';
import { readSeed } from '../../core/wallet';
import { pushRegistrationError } from '../../messaging/account/registration';
import { clipboard } from '../../shell/page/clipboard';
import { ToastUtils } from '../../state/toasts';
import { PasteIcon } from '../icons/pictures/PasteIcon';
import { Stack, TitleWithBack, WideButton } from './layout';
import { SeedBox } from './SeedBox';

interface Props {
  readonly phrase: string;
  readonly onChange: (phrase: string) => void;
  readonly onBack: () => void;
  readonly onNext: () => void;
}

export function DisplaySeed({ phrase, onChange, onBack, onNext }: Props) {
  function check() {
    if (!phrase) {
      ToastUtils.pushToastError('registrationError', 'Please enter the seed');
      return;
    }
    const normalized = normalizePhrase(phrase);
    try {
      readSeed(normalized);
    } catch (error) {
      pushRegistrationError(error);
      return;
    }
    onChange(normalized);
    onNext();
  }

  return (
    <Stack>
      <TitleWithBack onBack={onBack}>{i18n('restoreFromSeed')}</TitleWithBack>
      <SeedBox
        label={i18n('editMenuPaste')}
        icon={<PasteIcon iconSize={20} />}
        onClick={async () => onChange(await clipboard.readText())}
      >
        <textarea
          // biome-ignore lint/a11y/noAutofocus: there is nothing else to do here
          autoFocus
          value={phrase}
          placeholder="Enter your recover seed"
          aria-label="Enter your recover seed"
          spellCheck={false}
          onChange={event => onChange(event.target.value)}
        />
      </SeedBox>
      <WideButton text={i18n('next')} onClick={check} />
    </Stack>
  );
}
