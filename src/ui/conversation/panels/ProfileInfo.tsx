/** What stands beside the messages of the open conversation, if anything. */
import { useSelector } from 'react-redux';
import { isRightPanelShowing } from '../../../state/conversation-list';
import { MivraRightPanelWithDetails } from './MivraRightPanelWithDetails';

export const ProfileInfo = () => useSelector(isRightPanelShowing) && <MivraRightPanelWithDetails />;
