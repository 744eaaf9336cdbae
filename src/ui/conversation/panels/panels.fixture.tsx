import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../../tests/support/props';
import { OUR_ID } from '../../../../tests/support/stage';
import type { ConversationModelProps } from '../../../state/conversation-props';
import {
  conversationAdded,
  openConversationExternal,
  openRightPanel,
} from '../../../state/conversations';
import { SmartMivraConversation } from '../SmartMivraConversation';

const ID = `c7${'9'.repeat(64)}`;
const contactId = (number: number) => `c7${String(number).padStart(64, 'a')}`;
const NAMES = ['Maren', 'Emil', 'Priya', 'Oskar', 'Wilhelmina von und zu Oberwittelsbach'];

const show =
  (props: Partial<ConversationModelProps>): Fixtures[string] =>
  store => {
    const contacts = NAMES.map((profileName, number) => ({ id: contactId(number), profileName }));
    const us = { id: OUR_ID, isMe: true, profileName: 'Jonas' };
    for (const conversation of [{ id: ID, ...props }, us, ...contacts]) {
      const data = makeConversation(conversation);
      store.dispatch(conversationAdded({ id: data.id, data }));
    }
    store.dispatch(
      openConversationExternal({
        conversationKey: ID,
        firstUnreadIdOnOpen: undefined,
        mostRecentMessageIdOnOpen: null,
        initialMessages: [],
      }),
    );
    store.dispatch(openRightPanel());
    return (
      <div style={{ containerType: 'inline-size', display: 'flex', height: 700 }}>
        <SmartMivraConversation />
      </div>
    );
  };

const group = {
  type: 'group',
  name: 'Lake House',
  members: [contactId(4), OUR_ID, contactId(0), contactId(1), contactId(2)],
} as const satisfies Partial<ConversationModelProps>;

export default {
  'our own secret group': show({ ...group, groupAdmins: [OUR_ID], weAreAdmin: true }),
  "another's secret group": show({ ...group, groupAdmins: [contactId(0)] }),
} satisfies Fixtures;
