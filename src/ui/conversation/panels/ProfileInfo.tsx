/** What stands beside the messages of the open conversation, if anything. */
import { useSelector } from 'react-redux';
import {
  getViewContactPanel,
  isRightPanelShowing,
  isShareContact,
} from '../../../state/conversation-list';
import { getSelectedConversationKey } from '../../../state/conversations';
import type { SendMessage } from '../../composer/send-draft';
import { FailureBoundary } from '../../kit/FailureBoundary';
import { MivraContactListPanel } from './MivraContactListPanel';
import { MivraRightPanelWithDetails } from './MivraRightPanelWithDetails';
import { MivraViewContactPanel } from './MivraViewContactPanel';

interface Props {
  readonly sendMessage: SendMessage;
}

export function ProfileInfo({ sendMessage }: Props) {
  const conversationKey = useSelector(getSelectedConversationKey);
  const hasDetails = useSelector(isRightPanelShowing);
  const isSharing = useSelector(isShareContact);
  const shared = useSelector(getViewContactPanel);
  if (!conversationKey) {
    return null;
  }
  if (hasDetails) {
    return guard('details', <MivraRightPanelWithDetails />);
  }
  if (isSharing) {
    return guard('share', <MivraContactListPanel sendMessage={sendMessage} />);
  }
  return shared && guard('view', <MivraViewContactPanel {...shared} />);
}

/** The next panel is another chance. */
const guard = (key: string, panel: React.ReactNode) => (
  <FailureBoundary key={key}>{panel}</FailureBoundary>
);
