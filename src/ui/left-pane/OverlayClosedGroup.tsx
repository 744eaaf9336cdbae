/** Makes a secret group of some of our contacts. */
import { useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { cleanVisibleName } from '../../core/received-text';
import { createSecretGroup } from '../../messaging/actions/secret-groups';
import { getPrivateContactsPubkeys } from '../../state/conversation-list';
import { useNamed } from '../../state/hooks';
import { useSet } from '../../state/view-hooks';
import { EmptyList } from '../kit/EmptyList';
import { Loader } from '../kit/Loader';
import { MemberChoice } from '../kit/MemberChoice';
import { MivraIdEditable } from '../kit/MivraIdEditable';
import { SearchField } from '../kit/SearchField';
import { MivraSpinner } from '../kit/Spinner';
import { Panel, PanelButton, PanelForm } from './Panel';
import { useOverlayEnd } from './use-overlay-end';

export function OverlayClosedGroup() {
  const close = useOverlayEnd();
  const contacts = useSelector(getPrivateContactsPubkeys);
  const hasContacts = contacts.length > 0;
  const [typedName, setTypedName] = useState('');
  const name = cleanVisibleName(typedName).trim();
  const [searchText, setSearchText] = useState('');
  const foundContacts = useNamed(contacts, searchText);
  const chosen = useSet();
  const [isBusy, setIsBusy] = useState(false);

  async function create() {
    setIsBusy(true);
    // One whom another device has blocked meanwhile has no box any more to take the tick out.
    const members = chosen.uniqueValues.filter(id => contacts.includes(id));
    if (await createSecretGroup(name, members)) {
      close();
    }
    setIsBusy(false);
  }

  return (
    <Panel>
      <Content inert={isBusy}>
        <h3>{i18n('newSecretGroup')}</h3>
        {hasContacts ? (
          <>
            <MivraIdEditable
              value={typedName}
              placeholder={i18n('createSecretGroupPlaceholder')}
              aria-label={i18n('createSecretGroupNamePrompt')}
              editable={!isBusy}
              isGroup
              maxLength={32}
              onChange={setTypedName}
              onPressEnter={create}
            />
            <h4>Select Contacts</h4>
            <SearchField value={searchText} label="Search Contact" onChange={setSearchText} />
            <List>
              <MemberChoice ids={foundContacts} chosen={chosen} aria-label="Select Contacts" />
            </List>
          </>
        ) : (
          <EmptyList $picture="EmptyContact">{i18n('noContactsYet')}</EmptyList>
        )}
      </Content>
      {hasContacts && <PanelButton text="Create" disabled={isBusy || !name} onClick={create} />}
      {isBusy && (
        <Loader>
          <MivraSpinner loading />
        </Loader>
      )}
    </Panel>
  );
}

const Content = styled(PanelForm)`
  padding: 10px 12px 0;

  h4 {
    margin: 16px 0 8px;
  }
`;

/** Some rows show also in a low window, where all of this scrolls. */
const List = styled.div`
  display: flex;
  flex: 1 0 240px;
  flex-direction: column;
  /* Their pictures stand in line with the fields. */
  margin: 6px -12px 0;
  min-height: 0;
`;
