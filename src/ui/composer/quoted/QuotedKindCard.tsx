/** A quoted invitation, payment or contact. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import type { QuotedKind } from '../../../messaging/conversations/quote-kinds';
import { describeSharedContacts } from '../../../messaging/conversations/shared-contacts';
import { findDefaultRoom } from '../../../state/default-rooms';
import type { StoreState } from '../../../state/store';
import { MivraIcon } from '../../icons';
import { FontSizeChanger } from '../../kit/font-size';
import { MivraJoinableRoomAvatar } from '../../kit/MivraJoinableRoomAvatar';
import { keepId, oneLine } from '../../kit/Text';

interface Props {
  readonly kind: QuotedKind;
  readonly isIncoming: boolean;
}

export function QuotedKindCard({ kind, isIncoming }: Props) {
  switch (kind['@type']) {
    case 'OpenGroupInvitation':
      return <Invitation name={String(kind.groupName ?? '')} url={kind.groupUrl} />;
    case 'Payment':
      return (
        <Lines
          first={i18n('paymentDetails', isIncoming ? 'Received' : i18n('messageSent'))}
          second={`${kind.amount ?? ''} ZQV`}
        />
      );
    case 'SharedContact':
      return (
        <Lines
          first="Shared contact"
          second={
            <span className="names" style={keepId(kind.name)}>
              <MivraIcon iconType="avatarOutline" iconSize={13} />
              {describeSharedContacts(kind)}
            </span>
          }
        />
      );
  }
}

function Invitation({ name, url }: { readonly name: string; readonly url?: string }) {
  const room = useSelector((state: StoreState) => findDefaultRoom(state, url));
  return (
    <>
      <MivraJoinableRoomAvatar room={room} />
      <Lines first={name} second={i18n('socialGroupInvitation')} />
    </>
  );
}

const Lines = ({ first, second }: { readonly first: string; readonly second: React.ReactNode }) => (
  <Column>
    <b style={{ fontSize: FontSizeChanger(18) }} dir="auto">
      {first}
    </b>
    <span style={{ fontSize: FontSizeChanger(14) }}>{second}</span>
  </Column>
);

const Column = styled.span`
  display: grid;
  flex: 1;
  min-width: 0;

  > * {
    ${oneLine}
  }
  > b {
    font-weight: 500;
  }
  > span {
    color: var(--color-text-subtle);
  }
  .names {
    align-items: center;
    display: flex;
    gap: 5px;
    text-transform: capitalize;
  }
`;
