/** The main panel while no settings show: the open conversation, or what stands in its place. */
import { useSelector } from 'react-redux';
import { getLeftPaneLists } from '../../state/conversation-list';
import { getSelectedConversationKey } from '../../state/conversations';
import { getFocusedSection, SectionType } from '../../state/section';
import type { StoreState } from '../../state/store';
import { AddNewContactInEmptyConvo } from './AddNewContactInEmptyConvo';
import { MessageView } from './MessageView';
import { MivraConversation } from './MivraConversation';

export function SmartMivraConversation() {
  const conversationKey = useSelector(getSelectedConversationKey);
  const isNobodyKnown = useSelector(hasNobodyToTalkTo);
  if (conversationKey) {
    return <MivraConversation conversationKey={conversationKey} />;
  }
  return isNobodyKnown ? <AddNewContactInEmptyConvo /> : <MessageView />;
}

/** And nothing beside the panel that would offer to meet somebody. */
function hasNobodyToTalkTo(state: StoreState): boolean {
  const section = getFocusedSection(state);
  return (
    getLeftPaneLists(state).conversations.length === 0 &&
    section !== SectionType.NewChat &&
    section !== SectionType.Opengroup
  );
}
