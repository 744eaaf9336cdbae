/** Tells about the open conversation, and holds what changes it. */
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getSelectedConversation } from '../../../state/conversation-list';
import { closeRightPanel } from '../../../state/conversations';
import { GroupMembers } from './GroupMembers';
import { SidePanel } from './SidePanel';

export function MivraRightPanelWithDetails() {
  const dispatch = useDispatch();
  const conversation = useSelector(getSelectedConversation);
  if (!conversation) {
    return null;
  }
  const { isGroup, isPublic, isKickedFromGroup, left, isBlocked } = conversation;
  const isAvailable = !isKickedFromGroup && !left && !isBlocked;
  return (
    <SidePanel
      title={isGroup ? 'Group Info' : 'Profile Info'}
      onClose={() => dispatch(closeRightPanel())}
    >
      <Sections>
        {isGroup && !isPublic && isAvailable && <GroupMembers {...conversation} />}
      </Sections>
    </SidePanel>
  );
}

const Sections = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 10px;
  min-height: 0;
  overflow-y: auto;
  padding: 0 16px 16px;

  > * {
    flex: none;
  }
`;
