/** Whether the open conversation is a stranger's, who wrote and waits for an answer. */
import { useEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { log } from '../../../core/log';
import { Data } from '../../../data/data';
import { getSelectedConversation } from '../../../state/conversation-list';
import { hasValidIncomingRequestValues } from '../../../state/conversation-props';

/** Gives the conversation's id, or nothing. */
export function useIncomingRequest(): string | undefined {
  const conversation = useSelector(getSelectedConversation);
  // The id is kept with the answer, so a count made for one conversation is never taken for the
  // next while that is still being counted.
  const [answered, setAnswered] = useState<{ id: string; hasIncoming: boolean }>();
  const isRequest = conversation !== undefined && hasValidIncomingRequestValues(conversation);
  // The count is asked for again whenever the store holds a new object for the conversation, not
  // just when another one is opened.
  useEffect(() => {
    if (!isRequest) {
      return;
    }
    const { id } = conversation;
    let isWanted = true;
    Data.getMessageCountByType(id, 'incoming').then(
      count => isWanted && setAnswered({ id, hasIncoming: count > 0 }),
      error => log.error('The messages of a request could not be counted:', error),
    );
    return () => {
      // A count that arrives after a switch or an unmount is dropped.
      isWanted = false;
    };
  }, [isRequest, conversation]);
  // Until the count is there, or if it fails or is 0, this gives `undefined`.
  return isRequest && answered?.id === conversation.id && answered.hasIncoming
    ? conversation.id
    : undefined;
}
