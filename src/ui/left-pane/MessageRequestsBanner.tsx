/** Stands over the chats while strangers wait for an answer. */
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getUnreadConversationRequests } from '../../state/conversation-list';
import { setOverlayMode } from '../../state/section';
import { getHideMessageRequestBanner, hideMessageRequestBanner } from '../../state/user-config';
import { MivraIcon } from '../icons';
import { ContextMenu, showContextMenu } from '../kit/ContextMenu';
import { CountPill } from '../kit/CountPill';

const MENU_ID = 'message-requests-menu';

export function MessageRequestsBanner() {
  const dispatch = useDispatch();
  const requestCount = useSelector(getUnreadConversationRequests).length;
  if (useSelector(getHideMessageRequestBanner) || requestCount === 0) {
    return null;
  }
  return (
    <>
      <Banner
        type="button"
        onClick={() => dispatch(setOverlayMode('message-requests'))}
        onContextMenu={event => showContextMenu(MENU_ID, event)}
      >
        <MivraIcon iconType="messageRequest" iconSize="medium" />
        <span>{i18n('messageRequests')}</span>
        <CountPill>{requestCount}</CountPill>
      </Banner>
      <ContextMenu
        id={MENU_ID}
        entries={[
          { label: i18n('hideBanner'), onClick: () => dispatch(hideMessageRequestBanner()) },
        ]}
      />
    </>
  );
}

const Banner = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 12px;
  color: var(--color-request-banner-icon);
  cursor: pointer;
  display: flex;
  flex: none;
  gap: 12px;
  height: 44px;
  padding: 0 14px;
  text-align: start;
  transition: background-color var(--default-duration);

  &:hover {
    background: var(--color-conversation-item-has-unread);
  }
  &:focus-visible {
    outline-offset: -2px;
  }
  span:not(${CountPill}) {
    flex: 1;
    font-weight: 500;
  }
`;
