/** The message that the user answers, above the answer. */
import { Fragment } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { readQuotedKind } from '../../../messaging/conversations/quote-kinds';
import { isGroupConversation } from '../../../state/conversation-list';
import { quoteMessage } from '../../../state/conversations';
import { getQuotedMessage } from '../../../state/timeline';
import { MivraIcon, MivraIconButton } from '../../icons';
import { AddMentions } from '../../kit/message-body/AddMentions';
import { formatText } from '../../kit/message-body/inline-markup';
import { renderTextDefault, type TextRenderer } from '../../kit/message-body/text-renderer';
import { twoLines } from '../../kit/Text';
import { aboveText } from '../layout';
import { QuotedFile } from './QuotedFile';
import { QuotedKindCard } from './QuotedKindCard';

export function MivraQuotedMessageComposition() {
  const dispatch = useDispatch();
  const quote = useSelector(getQuotedMessage);
  if (!quote?.id) {
    return null;
  }
  const [file] = quote.attachments ?? [];
  const kind = readQuotedKind(quote.text);
  return (
    <Row>
      {/^https?:/i.test(quote.text ?? '') ? (
        <span className="link">
          <MivraIcon iconType="openLink" iconSize={20} />
        </span>
      ) : (
        <span className="bar" />
      )}
      {kind && !file ? (
        <QuotedKindCard kind={kind} isIncoming={quote.direction === 'incoming'} />
      ) : (
        <span className="text" dir="auto">
          {file ? i18n('mediaMessage') : <QuotedText text={quote.text ?? ''} />}
        </span>
      )}
      {file && <QuotedFile file={file} />}
      <MivraIconButton
        iconType="exit"
        iconSize={24}
        padding="10px"
        aria-label={i18n('close')}
        onClick={() => dispatch(quoteMessage())}
      />
    </Row>
  );
}

const renderFormatted: TextRenderer = ({ text, key }) => (
  <Fragment key={key}>{formatText(text)}</Fragment>
);

/** As in the messages, "@" and an account id are a name in groups only. */
function QuotedText({ text }: { readonly text: string }) {
  const isGroup = useSelector(isGroupConversation);
  const isQuote = text.startsWith('> ');
  const shown = isQuote ? text.slice(2) : text;
  const renderText = isQuote ? renderTextDefault : renderFormatted;
  return isGroup ? (
    <AddMentions text={shown} renderOther={renderText} />
  ) : (
    renderText({ text: shown })
  );
}

const Row = styled.div`
  ${aboveText}

  > .bar {
    background: var(--color-accent);
    border-radius: 3px;
    flex: none;
    height: 60px;
    width: 5px;
  }
  > .link {
    align-items: center;
    background: #00000026;
    border-radius: 12px;
    display: flex;
    flex: none;
    height: 50px;
    justify-content: center;
    width: 50px;
  }
  :root[data-theme='light'] & > .link {
    background: #0000000f;
  }
  > .text {
    color: var(--color-text-subtle);
    flex: 1;
    min-width: 0;
    ${twoLines}
  }
`;
