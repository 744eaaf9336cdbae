/** What others may know of us, and who gets into the program. */
import { privacyRows } from '../../messaging/actions/setting-rows';
import type { PasswordParameters } from '../../state/modals';
import { RemovePasswordIcon } from '../icons/pictures/RemovePasswordIcon';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraSettingButtonItem } from './MivraSettingButtonItem';
import { SettingRows } from './SettingRows';

interface Props {
  readonly hasPassword: boolean;
  readonly displayPasswordModal: (action: PasswordParameters['passwordAction']) => void;
}

export const SettingsCategoryPrivacy = ({ hasPassword, displayPasswordModal }: Props) => (
  <>
    <SettingRows rows={privacyRows} />
    {hasPassword ? (
      <>
        <MivraSettingButtonItem
          title={i18n('changeAccountPasswordTitle')}
          description={i18n('changeAccountPasswordDescription')}
          icon="changePasswordSettings"
          buttonText={i18n('changePassword')}
          buttonColor={MivraButtonColor.Primary}
          onClick={() => displayPasswordModal('change')}
        />
        <MivraSettingButtonItem
          title={i18n('removeAccountPasswordTitle')}
          description={i18n('removeAccountPasswordDescription')}
          icon={<RemovePasswordIcon />}
          buttonText={i18n('removePassword')}
          buttonColor={MivraButtonColor.Red}
          onClick={() => displayPasswordModal('remove')}
        />
      </>
    ) : (
      <MivraSettingButtonItem
        title={i18n('setAccountPasswordTitle')}
        description={i18n('setAccountPasswordDescription')}
        icon="lockWithDots"
        buttonText={i18n('setPassword')}
        buttonColor={MivraButtonColor.Secondary}
        onClick={() => displayPasswordModal('set')}
      />
    )}
  </>
);
