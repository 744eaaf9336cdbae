import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded, openConversationExternal } from '../../state/conversations';
import { CompositionBox } from './CompositionBox';
import { updateDraftForConversation } from './drafts';

let count = 0;

const show =
  (props: Partial<ConversationModelProps>, draft = ''): Fixtures[string] =>
  store => {
    count += 1;
    const id = `c7${String(count).padStart(64, '0')}`;
    store.dispatch(conversationAdded({ id, data: makeConversation({ id, ...props }) }));
    store.dispatch(
      openConversationExternal({
        conversationKey: id,
        firstUnreadIdOnOpen: undefined,
        mostRecentMessageIdOnOpen: null,
        initialMessages: [],
      }),
    );
    updateDraftForConversation({ conversationKey: id, draft });
    return (
      <div style={{ background: 'var(--color-inbox-background)', width: 585 }}>
        <CompositionBox
          sendMessage={() => {}}
          stagedAttachments={[]}
          onChoseAttachments={() => {}}
        />
      </div>
    );
  };

export default {
  empty: show({}),
  'a text': show({}, 'Yes, and the *long* matches. Look what was in the _shed_'),
  'a long text': show({}, 'One more line\n'.repeat(20)),
  'a group we were removed from': show({ type: 'group', isKickedFromGroup: true }),
  'a group we left': show({ type: 'group', left: true }),
  'a blocked contact': show({ isBlocked: true }),
} satisfies Fixtures;
