/** The text of a message, or what is said in its place. */
import { memo } from 'react';
import { styled } from 'styled-components';
import { turnsDirection } from '../../../core/received-text';
import { MivraIcon } from '../../icons';
import { FontSizeChanger } from '../../kit/font-size';
import { MessageBody } from '../../kit/message-body/MessageBody';

const BASE_SIZE = 14;

interface Props {
  readonly text: string | undefined;
  readonly isDeleted: boolean;
  /** We could not read what came. */
  readonly hasFailed: boolean;
  readonly isGroup: boolean;
}

export const MessageText = memo(function MessageText(props: Props) {
  const { isDeleted, hasFailed } = props;
  const notice =
    (isDeleted && i18n('messageDeletedPlaceholder')) || (hasFailed && i18n('incomingError'));
  const text = notice || props.text;
  const classes = [
    isDeleted ? 'deleted' : hasFailed && 'failed',
    text && turnsDirection(text) && 'turned',
  ];
  return (
    text && (
      <Place
        className={classes.filter(Boolean).join(' ')}
        style={{ fontSize: FontSizeChanger(BASE_SIZE) }}
      >
        {isDeleted && <MivraIcon iconType="delete" iconSize="small" />}
        <MessageBody text={text} isGroup={props.isGroup} />
      </Place>
    )
  );
});

const Place = styled.div`
  &.failed {
    color: var(--red-word);
  }
  &.deleted {
    /* Of its first line: the time may stand below. */
    align-items: baseline;
    display: flex;
    gap: 6px;
  }

  /* Keeps the last line clear of the time, or gives the time a line of its own. */
  > .text-selectable::after {
    content: '';
    display: inline-block;
    width: 62px;
  }
  /* Text that runs against the window: its last line begins where the time stands. */
  &.turned > .text-selectable::after,
  [dir='ltr'] & > .text-selectable:dir(rtl)::after,
  [dir='rtl'] & > .text-selectable:dir(ltr)::after {
    display: block;
    height: 14px;
  }
  /* There the bubble has no time. */
  .detail && > .text-selectable::after {
    display: none;
  }
`;
