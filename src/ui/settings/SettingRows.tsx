/** What can be chosen on a page of the settings. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import type { ChoiceRow, SettingRow, ToggleRow } from '../../messaging/actions/setting-rows';
import { SettingMiniModal } from '../../state/modals';
import { useSetting } from '../../state/use-setting';
import { MivraIcon } from '../icons';
import { MivraSettingsItemWrapper } from './MivraSettingsItemWrapper';
import { MivraToggleWithDescription } from './MivraToggleWithDescription';

export const SettingRows = ({ rows }: { readonly rows: readonly SettingRow[] }) =>
  rows
    .filter(({ isOffered }) => isOffered?.() ?? true)
    .map(row =>
      'toggle' in row ? (
        <Toggle key={row.getTitle()} {...row} />
      ) : (
        <Choice key={row.getTitle()} {...row} />
      ),
    );

export function Toggle({ getTitle, getDescription, icon, state, getWarning, toggle }: ToggleRow) {
  const isOn = useSetting(state);
  return (
    <MivraToggleWithDescription
      title={getTitle()}
      description={getDescription?.()}
      icon={icon}
      active={isOn}
      confirmationDialogParams={getWarning && { ...getWarning(), shouldShowConfirm: !isOn }}
      onClickToggle={toggle}
    />
  );
}

function Choice(row: ChoiceRow) {
  const { getTitle, getDescription, icon, choices, chosen, choose } = row;
  const dispatch = useDispatch();
  const selectedItem = useSetting(chosen);
  return (
    <MivraSettingsItemWrapper title={getTitle()} description={getDescription?.()} icon={icon}>
      <Value
        type="button"
        aria-label={`${getTitle()}: ${selectedItem}`}
        onClick={() =>
          dispatch(
            SettingMiniModal({
              headerName: getTitle(),
              content: choices,
              selectedItem,
              onClick: choose,
            }),
          )
        }
      >
        {selectedItem}
        <MivraIcon iconType="chevron" iconSize={16} />
      </Value>
    </MivraSettingsItemWrapper>
  );
}

const Value = styled.button`
  align-items: center;
  background: var(--color-theme-selected-bg);
  border: 0;
  border-radius: 12px;
  box-shadow: var(--color-mivra-shadow);
  color: inherit;
  cursor: pointer;
  display: flex;
  flex: none;
  font: inherit;
  font-weight: 500;
  gap: 10px;
  height: 40px;
  padding-block: 0;
  padding-inline: 16px 12px;

  &:hover {
    background: var(--color-conversation-item-selected);
  }
`;
