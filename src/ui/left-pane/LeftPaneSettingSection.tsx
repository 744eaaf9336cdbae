/** The pages of the settings. */
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { updateDeleteAccountModal } from '../../state/modals';
import {
  getFocusedSettingsSection,
  MivraSettingCategory,
  showSettingsSection,
} from '../../state/section';
import { hideMultipleSelection } from '../../state/user-config';
import { MivraIcon, type MivraIconType } from '../icons';
import { Panel } from './Panel';

interface Category {
  readonly value: MivraSettingCategory;
  readonly icon: MivraIconType;
  readonly title: string;
}

const getCategories = (): readonly Category[] => [
  { value: MivraSettingCategory.Chat, icon: 'chat', title: i18n('Chat') },
  { value: MivraSettingCategory.Privacy, icon: 'privacy', title: i18n('privacySettingsTitle') },
  {
    value: MivraSettingCategory.Appearance,
    icon: 'appeareance',
    title: i18n('appearanceSettingsTitle'),
  },
  {
    value: MivraSettingCategory.Notifications,
    icon: 'notification',
    title: i18n('notificationsSettingsTitle'),
  },
  {
    value: MivraSettingCategory.Blocked,
    icon: 'blockedContact',
    title: i18n('blockedSettingsTitle'),
  },
  {
    value: MivraSettingCategory.RecoverySeed,
    icon: 'recoverykey',
    title: i18n('showRecoveryPhrase'),
  },
  {
    value: MivraSettingCategory.MessageRequests,
    icon: 'messageRequest',
    title: i18n('openMessageRequestInbox'),
  },
  { value: MivraSettingCategory.Hops, icon: 'hops', title: i18n('hops') },
  { value: MivraSettingCategory.ClearData, icon: 'clearData', title: i18n('clearAllData') },
];

export function LeftPaneSettingSection() {
  const dispatch = useDispatch();
  const focused = useSelector(getFocusedSettingsSection);

  function open(category: MivraSettingCategory) {
    if (category === MivraSettingCategory.ClearData) {
      dispatch(updateDeleteAccountModal({}));
      return;
    }
    if (category === MivraSettingCategory.Blocked) {
      dispatch(hideMultipleSelection());
    }
    dispatch(showSettingsSection(category));
  }

  return (
    <Panel aria-label={i18n('settingsHeader')}>
      <Title>{i18n('settingsHeader')}</Title>
      <List>
        {getCategories().map(({ value, icon, title }) => (
          <Entry
            key={value}
            type="button"
            aria-current={value === focused || undefined}
            className={value === MivraSettingCategory.ClearData ? 'danger' : undefined}
            onClick={() => open(value)}
          >
            <MivraIcon iconType={icon} iconSize={20} />
            <span>{title}</span>
          </Entry>
        ))}
      </List>
    </Panel>
  );
}

const Title = styled.h2`
  flex: none;
  margin: 0;
  overflow-wrap: anywhere;
  padding: 6px 14px 22px;
`;

const List = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  overflow-y: auto;
  padding-bottom: 10px;
`;

const Entry = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 14px;
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  flex: none;
  font: inherit;
  font-size: 15px;
  gap: 16px;
  line-height: 1.25;
  min-height: 54px;
  padding: 4px 16px;
  text-align: start;
  transition: background-color var(--default-duration);

  > svg {
    flex: none;
  }
  > span {
    min-width: 0;
    overflow-wrap: anywhere;
  }
  &:hover,
  &[aria-current] {
    background: var(--color-settings-leftpane-options-hover);
  }
  &[aria-current] {
    box-shadow: var(--color-mivra-shadow);
    font-weight: 500;
  }
  &.danger {
    color: var(--red-word);
  }
  &:focus-visible {
    outline-offset: -2px;
  }
`;
