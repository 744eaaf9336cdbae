/** What can be switched on and off on a page of the settings. */
import type { SettingRow } from '../../messaging/actions/setting-rows';
import { useSetting } from '../../state/use-setting';
import { MivraToggleWithDescription } from './MivraToggleWithDescription';

export const SettingRows = ({ rows }: { readonly rows: readonly SettingRow[] }) =>
  rows
    .filter(({ isOffered }) => isOffered?.() ?? true)
    .map(row => <Row key={row.getTitle()} row={row} />);

const Row = ({ row: { getTitle, getDescription, icon, state, toggle } }: { row: SettingRow }) => (
  <MivraToggleWithDescription
    title={getTitle()}
    description={getDescription?.()}
    icon={icon}
    active={useSetting(state)}
    onClickToggle={toggle}
  />
);
