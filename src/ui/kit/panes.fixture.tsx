import type { Fixtures } from '../../../tests/fixtures/fixtures';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded, showScrollToBottomButton } from '../../state/conversations';
import { MivraScrollButton } from './MivraScrollButton';
import { MivraSearchInput } from './MivraSearchInput';

export default {
  'the search box': store => {
    store.dispatch(conversationAdded({ id: 'a', data: { id: 'a' } as ConversationModelProps }));
    return (
      <div style={{ background: 'var(--color-conversation-list)', padding: 10, width: 290 }}>
        <MivraSearchInput search={() => {}} />
      </div>
    );
  },
  'the way back to the newest messages': store => {
    store.dispatch(showScrollToBottomButton(true));
    return (
      <div style={{ height: 90, position: 'relative' }}>
        <MivraScrollButton onClickScrollBottom={() => {}} unreadCount={250} />
      </div>
    );
  },
} satisfies Fixtures;
