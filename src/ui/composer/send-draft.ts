/** Sends what is written and staged in a conversation. */
import { findLinks } from '../../core/links';
import { log } from '../../core/log';
import type { LinkPreviewRecord } from '../../data/message-record';
import { settings } from '../../data/settings';
import { stageFiles, whenStaged } from '../../messaging/actions/stage-files';
import {
  getFileAndStoreLocallyImageBuffer,
  storeOutgoingFiles,
} from '../../messaging/attachments/outgoing-files';
import type { OutgoingMessageParams } from '../../messaging/conversations/outgoing-params';
import type { ConversationModelProps } from '../../state/conversation-props';
import { getConversationLookup } from '../../state/conversations';
import { getDraftForConversation, updateDraftForConversation } from '../../state/drafts';
import { mayWriteIn } from '../../state/may-write-in';
import {
  captionStagedAttachment,
  countFilesOnTheirWay,
  getStagedAttachmentsState,
  removeStagedAttachmentInConversation,
  type StagedAttachment,
} from '../../state/staged-attachments';
import type { MivraStore } from '../../state/store';
import { getOutgoingQuote } from '../../state/timeline';
import { ToastUtils } from '../../state/toasts';
import { cleanMentions } from './editor/mention-form';
import type { StagedLinkPreview } from './preview/use-link-preview';

/**
 * Takes a message to the conversation that it was written in, whichever is open by then. Once it is on its way,
 * `onSending` gets what fails if the message could not be kept. It is never called if the user thinks better of it.
 */
export type SendMessage = (
  conversationKey: string,
  message: OutgoingMessageParams,
  onSending: (sending: Promise<void>) => void,
) => void;

/** Where files are still being stored: to send again would send them twice. */
const beingSent = new Set<string>();

export async function sendDraft(
  { getState, dispatch }: MivraStore,
  conversationKey: string,
  send: SendMessage,
  stagedPreview?: StagedLinkPreview,
): Promise<void> {
  if (beingSent.has(conversationKey)) {
    return;
  }
  beingSent.add(conversationKey);
  const draft = getDraftForConversation(conversationKey);
  const body = cleanMentions(draft).trim();
  const quote = getOutgoingQuote(getState());
  const getStaged = () =>
    getStagedAttachmentsState(getState()).stagedAttachments[conversationKey] ?? [];
  const onTheirWay = countFilesOnTheirWay(getState(), conversationKey);
  const fileCount = getStaged().length + onTheirWay;
  if (onTheirWay > 0) {
    await whenStaged();
  }
  const staged = getStaged();
  const conversation = getConversationLookup(getState())[conversationKey];
  // The user has just heard why a file cannot go, and the text may speak of it.
  const isIncomplete = staged.length < fileCount;
  if (!conversation || isIncomplete || !canBeSent(conversation, body !== '' || staged.length > 0)) {
    beingSent.delete(conversationKey);
    return;
  }

  try {
    const [attachments, preview] = await Promise.all([
      storeOutgoingFiles(staged),
      storePreview(body, stagedPreview),
    ]);
    send(conversationKey, { body, attachments, quote, preview }, sending => {
      const sent = { conversationKey, draft, staged };
      clear(sent, dispatch);
      sending.catch(() => giveBack(sent, dispatch));
    });
  } catch (error) {
    log.error('The staged files could not be stored:', error);
    ToastUtils.pushLoadAttachmentFailure((error as Error).message);
  } finally {
    beingSent.delete(conversationKey);
  }
}

interface Sent {
  readonly conversationKey: string;
  readonly draft: string;
  readonly staged: readonly StagedAttachment[];
}

/** What was written or staged since then stays, but not what it was added to: that would go out twice. */
function clear({ conversationKey, draft, staged }: Sent, dispatch: MivraStore['dispatch']): void {
  const sent = draft.trimEnd() || draft;
  const written = getDraftForConversation(conversationKey);
  if (written.startsWith(sent)) {
    const rest = written.slice(sent.length).trimStart();
    updateDraftForConversation({ conversationKey, draft: rest });
  }
  for (const { fileName: filename } of staged) {
    dispatch(removeStagedAttachmentInConversation({ conversationKey, filename }));
  }
}

async function giveBack(
  { conversationKey, draft, staged }: Sent,
  dispatch: MivraStore['dispatch'],
): Promise<void> {
  const drafts = [draft, getDraftForConversation(conversationKey)];
  updateDraftForConversation({
    conversationKey,
    draft: drafts.filter(text => text.trim()).join(''),
  });
  await stageFiles(
    conversationKey,
    staged.map(({ file }) => file),
  );
  for (const { fileName: filename, caption = '' } of staged) {
    dispatch(captionStagedAttachment({ conversationKey, filename, caption }));
  }
}

/** None whose link has left the text since, nor after previews were switched off. */
async function storePreview(
  body: string,
  { url = '', title, image }: Partial<StagedLinkPreview> = {},
): Promise<LinkPreviewRecord[]> {
  if (!title || !settings.linkPreviews.get() || !findLinks(body).includes(url)) {
    return [];
  }
  const stored =
    image && (await getFileAndStoreLocallyImageBuffer(new Uint8Array(await image.arrayBuffer())));
  return [{ url, title, ...(stored && { image: stored }) }];
}

/** Says why not. */
function canBeSent(conversation: ConversationModelProps, hasContent: boolean): boolean {
  if (!hasContent && !conversation.isBlocked) {
    ToastUtils.pushMessageBodyMissing();
    return false;
  }
  return mayWriteIn(conversation);
}
