/** Tells about the open conversation, and holds what changes it. */
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  showAddModeratorsByConvoId,
  showRemoveModeratorsByConvoId,
} from '../../../messaging/actions/conversation-dialogs';
import { getSelectedConversation } from '../../../state/conversation-list';
import {
  type ConversationModelProps,
  canWriteIn,
  formatMemberCount,
} from '../../../state/conversation-props';
import { closeRightPanel } from '../../../state/conversations';
import { MivraIcon } from '../../icons';
import { CopyIconButton } from '../../kit/CopyIconButton';
import { MivraButton, MivraButtonType } from '../../kit/MivraButton';
import { MediaGallery } from '../gallery/MediaGallery';
import { useSharedFiles } from '../gallery/use-shared-files';
import { DisappearingMessages } from './DisappearingMessages';
import { GroupMembers, type MembersTask } from './GroupMembers';
import { LeaveGroupButton } from './LeaveGroupButton';
import { ProfileHead } from './ProfileHead';
import { SidePanel } from './SidePanel';
import { Box, BoxHead, RowButton } from './sections';

export function MivraRightPanelWithDetails() {
  const conversation = useSelector(getSelectedConversation);
  return conversation && <Details key={conversation.id} {...conversation} />;
}

function Details(conversation: ConversationModelProps) {
  const { id, isGroup, isPublic, isPrivate, weAreAdmin, subscriberCount = 0 } = conversation;
  const dispatch = useDispatch();
  const files = useSharedFiles(id);
  const [isFullView, setIsFullView] = useState(false);
  const [membersTask, setMembersTask] = useState<MembersTask>();
  const fullViewButton = useRef<HTMLButtonElement>(null);
  const isAvailable = canWriteIn(conversation);
  const title = isGroup ? 'Group Info' : 'Profile Info';
  function goBack() {
    flushSync(() => setIsFullView(false));
    fullViewButton.current?.focus();
  }
  return (
    <SidePanel
      title={isFullView ? 'Media & Documents' : title}
      onClose={() => dispatch(closeRightPanel())}
      onBack={isFullView ? goBack : undefined}
      onCancel={membersTask && (() => setMembersTask(undefined))}
    >
      {/* Hidden only: whom one was about to remove stays marked. */}
      <Sections hidden={isFullView}>
        <ProfileHead conversation={conversation} isAvailable={isAvailable} />
        {subscriberCount > 0 && <Count>{formatMemberCount(subscriberCount)}</Count>}
        {isPrivate && <AccountId id={id} />}
        {!isPublic && isAvailable && <DisappearingMessages conversationId={id} />}
        {isPublic && weAreAdmin && isAvailable && <Moderators roomId={id} />}
        {isGroup && !isPublic && isAvailable && (
          <GroupMembers group={conversation} task={membersTask} setTask={setMembersTask} />
        )}
        {isGroup && <LeaveGroupButton {...conversation} />}
        <RowButton ref={fullViewButton} type="button" onClick={() => setIsFullView(true)}>
          Media, docs
          <MivraIcon iconType="chevron" iconSize={18} iconRotation={270} />
        </RowButton>
        {files && <MediaGallery {...files} />}
      </Sections>
      {isFullView && files && (
        <Sections>
          <MediaGallery {...files} fullView />
        </Sections>
      )}
    </SidePanel>
  );
}

const AccountId = ({ id }: { readonly id: string }) => (
  <Box>
    <BoxHead>
      <h4>{i18n('MivraID')}</h4>
      <CopyIconButton content={id} iconSize={22} onClick={() => {}} />
    </BoxHead>
    <Id>{id}</Id>
  </Box>
);

const Moderators = ({ roomId }: { readonly roomId: string }) => (
  <Box>
    <BoxHead>
      <h4>Moderators</h4>
      <MivraButton
        buttonType={MivraButtonType.Square}
        text={i18n('add')}
        onClick={() => showAddModeratorsByConvoId(roomId)}
      />
      <MivraButton
        buttonType={MivraButtonType.Square}
        text={i18n('remove')}
        onClick={() => showRemoveModeratorsByConvoId(roomId)}
      />
    </BoxHead>
  </Box>
);

const Sections = styled.div`
  display: flex;
  flex: 1 0 auto;
  flex-direction: column;
  gap: 10px;
  padding: 4px 16px 16px;

  &[hidden] {
    display: none;
  }
  > * {
    flex: none;
  }
`;

const Count = styled.p`
  color: var(--color-text-subtle);
  font-size: 13px;
  margin: 0;
  text-align: center;
`;

const Id = styled.code`
  display: block;
  font: 13px / 1.6 var(--font-mono), monospace;
  overflow-wrap: anywhere;
  padding: 0 14px 8px;
  user-select: text;
`;
