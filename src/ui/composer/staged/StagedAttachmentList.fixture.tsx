/*
 * Scenes that show the staged files and the caption editor with made-up pictures. Those of the
 * list first dispatch attachments to the store they are given, then render a connected list that
 * reads them back, so a removal shows as well. The caption scene does without that detour and
 * hands one attachment straight to the editor. Both ways build their attachments with the same
 * helper.
 */
import { useSelector } from 'react-redux';
import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { drawPicture } from '../../../../tests/support/pictures';
import {
  addStagedAttachmentsInConversation,
  changeFilesOnTheirWay,
  getStagedAttachmentsState,
  type StagedAttachment,
} from '../../../state/staged-attachments';
import type { MivraStore, StoreState } from '../../../state/store';
import { CaptionEditor } from './CaptionEditor';
import { StagedAttachmentList } from './StagedAttachmentList';

const conversationKey = 'maren';

/**
 * The drawing is what follows the comma of a data URL, decoded back into SVG text. The File is SVG
 * whatever contentType says, while the list goes by contentType: clip.mp4 is treated as a video
 * though its file holds a drawing.
 */
function stage(name: string, contentType: string, index = 0, caption?: string): StagedAttachment {
  const [, drawing = ''] = drawPicture(index).split(',');
  return {
    file: new File([decodeURIComponent(drawing)], name, { type: 'image/svg+xml' }),
    size: 1,
    fileName: name,
    contentType,
    url: drawPicture(index),
    isVoiceMessage: false,
    caption,
    fileSize: null,
    screenshot: null,
    thumbnail: null,
  };
}

/**
 * The files are staged before the first render. The rail has 402px here, 430 less two margins of
 * 14; five tiles of 100px with their gaps need 548, so many pictures make it scroll.
 */
function show(store: MivraStore, newAttachments: StagedAttachment[]) {
  store.dispatch(addStagedAttachmentsInConversation({ conversationKey, newAttachments }));
  return (
    <div style={{ background: 'var(--color-composeMsgInput)', width: 430 }}>
      <Connected />
    </div>
  );
}

function Connected() {
  const { stagedAttachments } = useSelector((state: StoreState) =>
    getStagedAttachmentsState(state),
  );
  return (
    <StagedAttachmentList
      conversationKey={conversationKey}
      attachments={stagedAttachments[conversationKey] ?? []}
      onAddAttachment={() => {}}
    />
  );
}

export default {
  'a picture': store => show(store, [stage('lantern.jpg', 'image/jpeg')]),
  'a picture, and two on their way': store => {
    // Has to come before show, whose dispatch adds the one staged picture: the list then counts
    // three and draws two empty tiles after it.
    store.dispatch(changeFilesOnTheirWay({ conversationKey, by: 2 }));
    return show(store, [stage('lantern.jpg', 'image/jpeg')]);
  },
  'many pictures': store =>
    show(
      store,
      [0, 1, 2, 3, 4].map(index =>
        stage(`${index}.jpg`, 'image/jpeg', index, index === 1 ? 'The jetty' : undefined),
      ),
    ),
  'a video': store => show(store, [stage('clip.mp4', 'video/mp4')]),
  'a document': store =>
    show(store, [stage('Everything that the harbour office sent us.pdf', 'application/pdf')]),
  'a caption': () => (
    <div style={{ height: 500 }}>
      <CaptionEditor
        conversationKey={conversationKey}
        attachment={stage('lantern.jpg', 'image/jpeg', 2)}
        onClose={() => {}}
      />
    </div>
  ),
} satisfies Fixtures;
