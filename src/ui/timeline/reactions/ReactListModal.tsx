/** Who reacted to a message, and with what: a panel over the lower end of the conversation. */
import { useEffect, useRef, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { type ReactionParameters, updateReactListModal } from '../../../state/modals';
import type { StoreState } from '../../../state/store';
import { getMessageRow, sortReacts } from '../../../state/timeline';
import { MivraIconButton } from '../../icons';
import { useFocusReturn } from '../../kit/use-focus-return';
import { useKeptFocus } from '../../kit/use-kept-focus';
import { isEscape, useWindowKey } from '../../kit/use-window-key';
import { ReactionChip } from './ReactionChip';
import { ReactionSenderItem } from './ReactionSenderItem';

export function ReactListModal({ messageId }: Pick<ReactionParameters, 'messageId'>) {
  const dispatch = useDispatch();
  const panel = useRef<HTMLElement>(null);
  const message = useSelector((state: StoreState) => getMessageRow(state, messageId));
  const [chosen, setChosen] = useState('');
  const reacts = sortReacts(message?.reacts);
  /** Empty for all; the last reaction with the chosen emoji may have gone. */
  const selected = reacts.some(([emoji]) => emoji === chosen) ? chosen : '';
  const reactions = reacts.flatMap(([emoji, { senders }]) =>
    Object.keys(senders).map(sender => ({ emoji, sender })),
  );
  const isOver = message !== undefined && reactions.length === 0;

  const close = () => dispatch(updateReactListModal(null));
  useFocusReturn();
  const keptFocus = useKeptFocus();
  useEffect(() => panel.current?.focus(), []);
  useWindowKey(event => isEscape(event) && close());
  useEffect(() => {
    if (isOver) {
      dispatch(updateReactListModal(null));
    }
  }, [isOver, dispatch]);
  useEffect(() => {
    const closeFromOutside = ({ target }: Event) => {
      if (!panel.current?.contains(target as Node)) {
        dispatch(updateReactListModal(null));
      }
    };
    addEventListener('mousedown', closeFromOutside);
    return () => {
      removeEventListener('mousedown', closeFromOutside);
      // With another conversation the message is gone.
      dispatch(updateReactListModal(null));
    };
  }, [dispatch]);

  if (!message) {
    return null;
  }
  return (
    <Panel ref={panel} tabIndex={-1} aria-label={i18n('allReactions')}>
      <header>
        <button type="button" aria-pressed={!selected} onClick={() => setChosen('')}>
          {i18n('notificationForConvo_all')} {reactions.length}
        </button>
        {reacts.map(([emoji, { count }]) => (
          <ReactionChip
            key={emoji}
            emoji={emoji}
            count={count}
            aria-pressed={emoji === selected}
            onClick={() => setChosen(emoji)}
          />
        ))}
        <MivraIconButton iconType="exit" iconSize={25} aria-label={i18n('close')} onClick={close} />
      </header>
      <ul {...keptFocus}>
        {reactions
          .filter(({ emoji }) => !selected || emoji === selected)
          .map(({ emoji, sender }) => (
            <ReactionSenderItem
              key={`${emoji} ${sender}`}
              messageId={messageId}
              emoji={emoji}
              sender={sender}
            />
          ))}
      </ul>
    </Panel>
  );
}

const Panel = styled.section`
  background: var(--color-modal-bg);
  border-radius: 20px 20px 0 0;
  bottom: 0;
  box-shadow: 0 -12px 32px #0000003d;
  display: flex;
  flex-direction: column;
  inset-inline-start: 0;
  max-height: 60%;
  min-height: 240px;
  outline: 0;
  position: absolute;
  inset-inline-end: 0;
  z-index: 2;

  > header {
    align-items: center;
    border-bottom: 1px solid var(--color-mivra-border);
    display: flex;
    flex: none;
    gap: 8px;
    overflow-x: auto;
    padding: 14px 20px;

    > button:first-child {
      background: none;
      border: 1px solid #0000;
      border-radius: 15px;
      cursor: pointer;
      flex: none;
      height: 30px;
      padding: 0 12px;
    }
    > button:not(:first-child, :last-child) {
      min-width: 70px;
    }
    > button:not([aria-pressed='true'], :last-child) {
      background: none;
      border-color: #0000;
    }
    > button[aria-pressed='true'] {
      background: var(--color-emoji-panel-bg);
      border-color: var(--color-mivra-border);
    }
    /* Stays in reach however many reactions there are. */
    > button:last-child {
      align-self: stretch;
      background: var(--color-modal-bg);
      flex: none;
      margin-inline-start: auto;
      position: sticky;
      inset-inline-end: 0;

      /* Reactions that scroll behind it neither touch it nor come out at the edge. */
      &::before {
        background: inherit;
        content: '';
        inset-block: 0;
        inset-inline: -8px -20px;
        position: absolute;
        z-index: -1;
      }
    }
  }

  > ul {
    flex: 1;
    list-style: none;
    margin: 0;
    overflow-y: auto;
    padding: 8px 20px;
  }
`;
