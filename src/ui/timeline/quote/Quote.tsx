/** The message that another one answers, on one line below its author. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { PubKey } from '../../../core/pubkey';
import { isGroupConversation, isPublicGroupConversation } from '../../../state/conversation-list';
import type { PropsForQuote } from '../../../state/message-props';
import { MivraIcon } from '../../icons';
import { ContactName } from '../../kit/ContactName';
import { MessageBody } from '../../kit/message-body/MessageBody';
import { inlineItemLook } from '../../kit/message-body/markup-look';
import { oneLine } from '../../kit/Text';
import { QuoteEndPicture, QuoteIcon } from './QuoteEndPicture';
import { describeAttachment } from './quoted-attachment';

interface Props extends Omit<PropsForQuote, 'messageId'> {
  /** Of the message that answers. */
  readonly isIncoming: boolean;
  readonly onClick?: () => void;
}

export function Quote({ isIncoming, onClick, referencedMessageNotFound, ...quote }: Props) {
  const { text, attachment } = quote;
  if (!text && !attachment) {
    return null;
  }
  const { label, fileLine, picture } = attachment ? describeAttachment(attachment) : {};
  return (
    <>
      <Block
        as={onClick ? 'button' : 'div'}
        type={onClick && 'button'}
        className={isIncoming ? 'incoming' : undefined}
        onClick={onClick}
      >
        <Lines>
          <QuoteAuthor {...quote} />
          {fileLine !== undefined && (
            <Line>
              <QuoteIcon name="file" size={16} />
              <span>{fileLine}</span>
            </Line>
          )}
          {text ? (
            <QuoteText text={text} isSharedContact={quote.isSharedContact} />
          ) : (
            label && (
              <Line>
                <MivraIcon iconType={label.icon} iconSize={16} />
                <span>{label.text}</span>
              </Line>
            )
          )}
        </Lines>
        {picture && (
          <QuoteEndPicture picture={picture} thumbnail={attachment?.thumbnail?.objectUrl} />
        )}
      </Block>
      {referencedMessageNotFound && (
        <QuoteReferenceWarning>
          <QuoteIcon name="broken-link" size={16} />
          {i18n('originalMessageNotFound')}
        </QuoteReferenceWarning>
      )}
    </>
  );
}

type AuthorProps = Pick<Props, 'sender' | 'authorName' | 'isFromMe'>;

function QuoteAuthor({ sender, authorName, isFromMe }: AuthorProps) {
  const isPublic = useSelector(isPublicGroupConversation);
  return (
    <b>
      {isFromMe ? (
        i18n('you')
      ) : (
        <ContactName
          pubkey={PubKey.shorten(sender)}
          name={authorName}
          shouldShowPubkey={isPublic}
        />
      )}
    </b>
  );
}

interface TextProps {
  readonly text: string;
  readonly isSharedContact?: boolean;
}

function QuoteText({ text, isSharedContact }: TextProps) {
  const isGroup = useSelector(isGroupConversation);
  return (
    <Line>
      {isSharedContact && <MivraIcon iconType="avatarOutline" iconSize="small" />}
      <MessageBody
        text={text.replace(/\s*\n\s*/g, ' ')}
        isGroup={isGroup}
        disableLinks
        disableJumbomoji
      />
    </Line>
  );
}

const Block = styled.div`
  background: #00000026;
  border: 0;
  border-radius: 10px;
  display: flex;
  gap: 10px;
  margin: 0 -5px 8px;
  padding: 7px 8px;
  text-align: start;
  /* Broad even above a short answer. */
  width: calc(100% + 10px);

  &:is(button) {
    cursor: pointer;
    transition: box-shadow var(--default-duration);

    /* Darker on each of its grounds. */
    &:hover {
      box-shadow: inset 0 0 0 60px #00000014;
    }
  }

  /* The bar. */
  &::before {
    background: #fff;
    border-radius: 2px;
    content: '';
    flex: none;
    width: 4px;
  }

  &.incoming::before {
    background: var(--color-accent);
  }
  :root[data-theme='light'] &.incoming {
    background: var(--color-input-background);
  }
`;

const Lines = styled.span`
  display: grid;
  flex: 1;
  font-size: 13px;
  line-height: 1.4;
  min-width: 0;

  > b {
    font-weight: 600;
    ${oneLine}
  }
`;

const Line = styled.span`
  align-items: center;
  display: flex;
  gap: 5px;
  min-width: 0;
  opacity: 0.85;

  > :last-child {
    flex: 1;
    min-width: 0;
    ${oneLine}
  }

  /* What takes lines of its own elsewhere stands on the one line here. */
  :is(.markdown-quote, .code-block, .markdown-list, li) {
    background: none;
    border: 0;
    display: inline;
    margin: 0;
    padding: 0;
    white-space: nowrap;
  }
  ${inlineItemLook}
`;

const QuoteReferenceWarning = styled.div`
  align-items: center;
  display: flex;
  font-size: 12px;
  gap: 5px;
  margin-bottom: 8px;
`;
