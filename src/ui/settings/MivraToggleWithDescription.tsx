/** A row of the settings with a switch. */
import type { ConfirmModalProps } from '../../state/modals';
import type { MivraIconType } from '../icons';
import { MivraToggle } from '../kit/MivraToggle';
import { MivraSettingsItemWrapper } from './MivraSettingsItemWrapper';

interface Props {
  readonly title: string;
  readonly description?: string;
  readonly icon?: MivraIconType;
  readonly active: boolean;
  readonly onClickToggle: () => unknown;
  readonly confirmationDialogParams?: ConfirmModalProps;
}

export const MivraToggleWithDescription = ({
  active,
  onClickToggle,
  confirmationDialogParams,
  ...row
}: Props) => (
  <MivraSettingsItemWrapper {...row}>
    <MivraToggle
      aria-label={row.title}
      active={active}
      onClick={onClickToggle}
      confirmationDialogParams={confirmationDialogParams}
    />
  </MivraSettingsItemWrapper>
);
