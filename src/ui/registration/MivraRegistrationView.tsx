/** What the main window shows until it has an account. Showing it deletes all data that an earlier attempt left. */
import { useEffect } from 'react';
import { resetRegistration } from '../../messaging/account/registration';
import { requestSync } from '../../shell/page/connection';
import { MivraToastContainer } from '../kit/MivraToastContainer';
import { TooltipHost } from '../kit/TooltipHost';
import { MivraTheme } from '../theme/MivraTheme';
import { RegistrationStages } from './RegistrationStages';

export function MivraRegistrationView() {
  useEffect(() => {
    resetRegistration();
  }, []);

  return (
    <MivraTheme mode={globalThis.inboxStore?.getState().theme}>
      <RegistrationStages termsUrl={requestSync('getNetwork').links.terms} />
      <TooltipHost />
      <MivraToastContainer />
    </MivraTheme>
  );
}
