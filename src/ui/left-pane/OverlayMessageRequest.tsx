/** Everybody who wrote to us and waits for an answer. */
import { useMemo } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { declineAllWithConfirm } from '../../messaging/actions/message-requests';
import { getConversationRequests } from '../../state/conversation-list';
import { setOverlayMode } from '../../state/section';
import { MivraIconButton } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { NewHeading } from '../kit/Text';
import { useEscape } from '../kit/use-escape';
import { VirtualRows } from '../kit/VirtualRows';
import { CONVERSATION_ROW_HEIGHT, ConversationListItem } from './ConversationListItem';
import { WithConversationMenus } from './ConversationMenus';
import { Panel, PanelButton } from './Panel';

export function OverlayMessageRequest() {
  const dispatch = useDispatch();
  const close = () => dispatch(setOverlayMode(undefined));
  useEscape(close);
  return (
    <Panel>
      <Header>
        <MivraIconButton
          iconType="chevron"
          iconSize="large"
          iconRotation={90}
          aria-label={i18n('goBack')}
          onClick={close}
        />
        <NewHeading>{i18n('messageRequests')}</NewHeading>
      </Header>
      <WithConversationMenus>
        <MessageRequests />
      </WithConversationMenus>
    </Panel>
  );
}

export function MessageRequests() {
  const requests = useSelector(getConversationRequests);
  const rows = useMemo(
    () => requests.map(({ id }) => ({ id, height: CONVERSATION_ROW_HEIGHT })),
    [requests],
  );
  return (
    <>
      <VirtualRows rows={rows} aria-label={i18n('messageRequests')}>
        {({ id }, tabIndex) => <ConversationListItem conversationId={id} tabIndex={tabIndex} />}
      </VirtualRows>
      <PanelButton
        text={i18n('clearAll')}
        buttonColor={MivraButtonColor.Danger}
        onClick={() => declineAllWithConfirm(rows.map(({ id }) => id))}
      />
    </>
  );
}

const Header = styled.header`
  align-items: center;
  display: flex;
  flex: none;
  gap: 8px;
  height: 46px;
  padding: 0 8px;

  h3 {
    font-size: var(--font-size-h3);
    margin: 0;
  }
`;
