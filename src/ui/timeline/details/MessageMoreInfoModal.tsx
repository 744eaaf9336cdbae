/** What is known of one message: when it went, when it came, and who sent or got it. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { formatLongDateTime } from '../../../core/time-text';
import type { MessageDetailContact, PropsForMessageDetail } from '../../../state/message-props';
import type { Closable } from '../../../state/modals';
import { getSortedMessagesTypesOfSelectedConversation } from '../../../state/timeline';
import { Avatar, AvatarSize } from '../../kit/Avatar';
import { ContactName } from '../../kit/ContactName';
import { MivraWrapperModal } from '../../kit/MivraWrapperModal';
import { TimelineEntry } from '../entries/TimelineEntry';

export function MessageMoreInfoModal({
  messageId,
  errors,
  sentAt,
  receivedAt,
  direction,
  contacts,
  onClose,
}: PropsForMessageDetail & Closable) {
  const entries = useSelector(getSortedMessagesTypesOfSelectedConversation);
  const entry = entries.find(({ message }) => message.props.messageId === messageId);
  const [contact] = contacts;
  return (
    <MivraWrapperModal
      title={i18n('messageMoreInfo')}
      onClose={onClose}
      okButton={{ text: i18n('close'), onClickOkHandler: onClose }}
    >
      <Preview inert>{entry && <TimelineEntry {...entry.message} isDetailView />}</Preview>
      <Facts>
        {errors.map((error, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the errors of a message have no other
          <Fact key={index} name={i18n('error')} value={error.message ?? ''} />
        ))}
        <Fact name={i18n('send')} value={formatLongDateTime(sentAt)} />
        {receivedAt > 0 && <Fact name={i18n('received')} value={formatLongDateTime(receivedAt)} />}
      </Facts>
      {contact && (
        <>
          <b>{i18n(direction === 'incoming' ? 'from' : 'to')}</b>
          <ContactItem contact={contact} />
        </>
      )}
    </MivraWrapperModal>
  );
}

const Fact = ({ name, value }: { readonly name: string; readonly value: string }) => (
  <>
    <dt>{name}</dt>
    <dd>{value}</dd>
  </>
);

function ContactItem({ contact }: { readonly contact: MessageDetailContact }) {
  const { pubkey, name, profileName, errors = [] } = contact;
  return (
    <Contact>
      <Avatar size={AvatarSize.L} pubkey={pubkey} />
      <div>
        <ContactName pubkey={pubkey} name={name} profileName={profileName} />
        <code>{pubkey}</code>
        {errors.map((error, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the errors of a message have no other
          <p key={index}>{error.message}</p>
        ))}
      </div>
    </Contact>
  );
}

const Preview = styled.div`
  background: var(--color-inbox-background);
  border-radius: 16px;
  margin: 10px 0 16px;
  max-height: 40vh;
  overflow: hidden auto;
  padding: 14px 12px 10px;
`;

const Facts = styled.dl`
  display: grid;
  gap: 4px 16px;
  grid-template-columns: auto 1fr;
  margin: 0 0 16px;

  dt {
    color: var(--color-text-subtle);
  }
  dd {
    margin: 0;
    overflow-wrap: anywhere;
  }
`;

const Contact = styled.div`
  align-items: center;
  display: flex;
  gap: 14px;
  margin-top: 8px;

  > div:last-child {
    min-width: 0;
  }
  code {
    color: var(--color-text-subtle);
    display: block;
    font: 12px / 1.5 var(--font-mono), monospace;
    overflow-wrap: anywhere;
  }
  p {
    color: var(--red-word);
    margin: 0;
  }
`;
