/** The plain copy of a message that screens draw. Nothing here waits: it is built for each message of each page. */
import { cutText } from '../../core/cut-text';
import { getDomain } from '../../core/links';
import { log } from '../../core/log';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { cleanName } from '../../core/received-text';
import type {
  AttachmentRecord,
  GroupUpdateRecord,
  LinkPreviewRecord,
  QuotedAttachmentRecord,
  QuoteRecord,
} from '../../data/message-record';
import type {
  FormattedContact,
  GroupUpdateChange,
  MessageModelProps,
  PropsForAttachment,
  PropsForMessage,
  PropsForMessageDetail,
  PropsForPreview,
  PropsForQuote,
  PropsForQuotedAttachment,
  SpecialProps,
} from '../../state/message-props';
import { hasVoiceMessageFlag, isVoiceMessage } from '../attachments/kinds';
import { getAbsoluteAttachmentPath } from '../attachments/local-files';
import { compact } from './compact';
import type { MessageModel } from './message';
import { readQuotedKind } from './quote-kinds';
import { getContactProfileNameOrShortenedPubKey, getConversation } from './registry';
import { describeSharedContacts } from './shared-contacts';
import { ExpirationTimerOptions } from './timer-choices';

const MAX_QUOTE_LENGTH = 60;

const SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

export function getMessageModelProps(message: MessageModel): MessageModelProps {
  return {
    propsForMessage: getPropsForMessage(message),
    ...compact(getSpecialProps(message)),
  };
}

function getPropsForMessage(message: MessageModel): PropsForMessage {
  const { attributes } = message;
  const { expireTimer, expirationStartTimestamp, quote, reacts } = attributes;
  const expirationLength = (expireTimer ?? 0) * 1000;
  return {
    id: message.id,
    direction: message.isIncoming() ? 'incoming' : 'outgoing',
    timestamp: attributes.sent_at ?? 0,
    sender: message.getSource() ?? '',
    convoId: attributes.conversationId,
    ...compact({
      text: createNonBreakingLastSeparator(attributes.body ?? ''),
      isDeleted: Boolean(attributes.isDeleted),
      receivedAt: attributes.received_at,
      serverTimestamp: attributes.serverTimestamp,
      expirationLength,
      expirationTimestamp:
        expirationLength && expirationStartTimestamp && expirationStartTimestamp + expirationLength,
      isTrustedForAttachmentDownload: message.isTrustedForAttachmentDownload(),
      isUnread: message.isUnread(),
      isExpired: message.isExpired(),
      previews: attributes.preview?.map(getPropsForPreview),
      reacts: reacts && Object.keys(reacts).length > 0 ? reacts : undefined,
      quote: quote && getPropsForQuote(quote),
      status: message.getMessagePropStatus(),
      attachments: attributes.attachments?.map(getPropsForAttachment),
    }),
  };
}

function getSpecialProps(message: MessageModel): {
  [Name in keyof SpecialProps]: SpecialProps[Name] | undefined;
} {
  const { attributes } = message;
  const { expirationTimerUpdate, payment, sharedContact, groupInvitation } = attributes;
  const { dataExtractionNotification, messageRequestResponse, callNotificationType } = attributes;
  const groupUpdate = getGroupUpdateAsArray(attributes.group_update);
  const notice = {
    messageId: message.id,
    receivedAt: attributes.received_at,
    isUnread: message.isUnread(),
  };
  return {
    propsForTimerNotification:
      message.isExpirationTimerUpdate() && expirationTimerUpdate?.source
        ? {
            ...findAndFormatContact(expirationTimerUpdate.source),
            timespan: ExpirationTimerOptions.getName(expirationTimerUpdate.expireTimer),
            disabled: !expirationTimerUpdate.expireTimer,
            type: getTimerChanger(expirationTimerUpdate),
            ...notice,
          }
        : undefined,
    propsForPayment: payment && {
      amount: payment.amount,
      txnId: payment.txnId,
      direction: message.getDirection(),
      acceptUrl: '',
      ...notice,
    },
    propsForSharedContact: sharedContact && {
      address: sharedContact.address,
      name: sharedContact.name,
      direction: message.getDirection(),
      ...notice,
    },
    propsForGroupInvitation: groupInvitation && {
      serverName: groupInvitation.name,
      url: getServer(groupInvitation.url),
      direction: message.getDirection(),
      acceptUrl: groupInvitation.url,
      ...notice,
    },
    propsForDataExtractionNotification: dataExtractionNotification && {
      ...dataExtractionNotification,
      name: getSourceName(dataExtractionNotification.source),
      ...notice,
    },
    propsForMessageRequestResponse: messageRequestResponse && {
      ...messageRequestResponse,
      name: messageRequestResponse.source && getSourceName(messageRequestResponse.source),
      ...notice,
      conversationId: attributes.conversationId,
      source: attributes.source,
    },
    propsForGroupUpdateMessage:
      groupUpdate && Object.keys(groupUpdate).length > 0
        ? { change: getChange(groupUpdate), ...notice }
        : undefined,
    propsForCallNotification: callNotificationType && {
      notificationType: callNotificationType,
      ...notice,
      receivedAt: notice.receivedAt || Date.now(),
    },
  };
}

function findAndFormatContact(pubkey: string): FormattedContact {
  const contact = getConversation(pubkey);
  const isMe = pubkey === getOurPubKeyStrFromCache();
  return {
    pubkey,
    avatarPath: contact?.getAvatarPath() ?? null,
    name: contact?.getName() ?? null,
    profileName: isMe ? i18n('you') : (contact?.getProfileName() ?? null),
    title: contact?.getTitle() ?? null,
    isMe,
  };
}

function getSourceName(source: string): string {
  const { profileName, name } = findAndFormatContact(source);
  return profileName || name || source;
}

function getTimerChanger({
  source,
  fromSync,
}: {
  readonly source: string;
  readonly fromSync?: unknown;
}) {
  if (fromSync) {
    return 'fromSync';
  }
  return source === getOurPubKeyStrFromCache() ? 'fromMe' : 'fromOther';
}

function getServer(roomUrl: string): string {
  const url = URL.canParse(roomUrl) ? new URL(roomUrl) : undefined;
  if (!url) {
    log.warn('failed to get hostname from opengroupv2 invitation', roomUrl);
  }
  return url ? `${url.protocol}//${url.host}` : '';
}

export interface GroupUpdate {
  readonly name?: string;
  readonly joined?: string[];
  readonly left?: string[];
  readonly kicked?: string[];
}

/** Holds only what the update says something of. */
export function getGroupUpdateAsArray(
  update: GroupUpdateRecord | undefined,
): GroupUpdate | undefined {
  if (!update || Object.keys(update).length === 0) {
    return undefined;
  }
  const asList = (ids: string[] | string | undefined) =>
    typeof ids === 'string' && ids ? [ids] : ids;
  const { name, joined, left, kicked } = update;
  const lists = { joined: asList(joined), left: asList(left), kicked: asList(kicked) };
  return Object.fromEntries(Object.entries({ name, ...lists }).filter(([, value]) => value));
}

function getChange({ name, joined, left, kicked }: GroupUpdate): GroupUpdateChange {
  if (joined?.length) {
    return { type: 'add', added: joined };
  }
  if (kicked?.length) {
    return { type: 'kicked', kicked };
  }
  if (left?.length) {
    return { type: 'left', left };
  }
  return name ? { type: 'name', newName: name } : { type: 'general' };
}

function getPropsForQuote(quote: QuoteRecord): PropsForQuote {
  const { author, id, text, attachments, direction, referencedMessageNotFound } = quote;
  const authorConversation = author ? getConversation(author) : undefined;
  const [attachment] = attachments ?? [];
  const kind = readQuotedKind(text);
  const content = referencedMessageNotFound
    ? { referencedMessageNotFound: true }
    : {
        text: createNonBreakingLastSeparator(cutText(text ?? '', MAX_QUOTE_LENGTH)),
        attachment: attachment && processQuoteAttachment(attachment),
      };
  return {
    sender: author,
    messageId: id,
    authorName: authorConversation
      ? getContactProfileNameOrShortenedPubKey(author)
      : i18n('unknown'),
    ...compact({
      ...content,
      ...(kind && describeQuotedKind(kind, direction)),
      isFromMe: authorConversation?.isMe(),
    }),
  };
}

function describeQuotedKind(
  kind: NonNullable<ReturnType<typeof readQuotedKind>>,
  direction: QuoteRecord['direction'],
): Pick<PropsForQuote, 'text' | 'isSharedContact'> {
  switch (kind['@type']) {
    case 'OpenGroupInvitation':
      return { text: i18n('socialGroupInvitation') };
    case 'SharedContact':
      return { text: describeSharedContacts(kind), isSharedContact: true };
    case 'Payment': {
      const details = i18n(
        'paymentDetails',
        direction === 'incoming' ? 'Received' : i18n('messageSent'),
      );
      return { text: `${details} : ${cleanName(String(kind.amount ?? ''))} ZQV` };
    }
  }
}

function processQuoteAttachment(attachment: QuotedAttachmentRecord): PropsForQuotedAttachment {
  const { thumbnail } = attachment;
  const objectUrl = thumbnail?.path
    ? getAbsoluteAttachmentPath(thumbnail.path)
    : thumbnail?.objectUrl;
  return {
    ...attachment,
    isVoiceMessage: isVoiceMessage(attachment),
    thumbnail: objectUrl ? { ...thumbnail, objectUrl } : null,
  };
}

export function getPropsForAttachment(attachment: AttachmentRecord): PropsForAttachment {
  const { id, contentType, caption, size = 0, width = 0, height = 0, path, fileName } = attachment;
  return {
    id,
    contentType,
    caption,
    size,
    width,
    height,
    path,
    fileName,
    fileSize: size ? formatSize(size) : null,
    isVoiceMessage: hasVoiceMessageFlag(attachment),
    pending: Boolean(attachment.pending),
    error: Boolean(attachment.error),
    url: path ? getAbsoluteAttachmentPath(path) : '',
    screenshot: withUrl(attachment.screenshot),
    thumbnail: withUrl(attachment.thumbnail),
    mayMove: attachment.mayMove,
  };
}

function withUrl<Picture extends { readonly path?: string }>(picture: Picture | null | undefined) {
  return picture
    ? { ...picture, url: picture.path && getAbsoluteAttachmentPath(picture.path) }
    : null;
}

function getPropsForPreview(preview: LinkPreviewRecord): PropsForPreview {
  return {
    ...preview,
    domain: getDomain(preview.url ?? ''),
    image: getPropsForPreviewImage(preview),
  };
}

function getPropsForPreviewImage({ image }: LinkPreviewRecord): PropsForAttachment | null {
  try {
    return image ? getPropsForAttachment(image) : null;
  } catch {
    log.info('Failed to show preview');
    return null;
  }
}

export function getPropsForMessageDetail(message: MessageModel): PropsForMessageDetail {
  const { source, sent_to = [], errors = [], direction } = message.attributes;
  const recipients = message.isIncoming() ? [source ?? ''] : sent_to;
  return {
    sentAt: message.get('sent_at') ?? 0,
    receivedAt: message.get('received_at') ?? 0,
    convoId: message.get('conversationId'),
    messageId: message.id,
    errors: errors.filter(error => !error.number),
    direction,
    contacts: recipients.toSorted().map(id => {
      const ownErrors = errors.filter(error => error.number === id);
      return {
        ...findAndFormatContact(id),
        status: message.getStatus(id) ?? message.getMessagePropStatus(),
        errors: ownErrors.length > 0 ? ownErrors : undefined,
      };
    }),
  };
}

/** Keeps a short last word from standing alone in its line. */
function createNonBreakingLastSeparator(text: string): string {
  return text.replace(/(?<=\S) +(?=(\S+\s*)$)/, (blanks, lastWord: string) =>
    lastWord.length < 12 ? '\u00a0'.repeat(blanks.length) : blanks,
  );
}

function formatSize(bytes: number): string {
  let size = bytes;
  let unit = 0;
  while (size >= 1024 && unit < SIZE_UNITS.length - 1) {
    size /= 1024;
    unit += 1;
  }
  return `${Number(size.toFixed(2))} ${SIZE_UNITS[unit]}`;
}
