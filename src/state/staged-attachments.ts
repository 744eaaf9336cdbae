/** The files that wait in the composer, by conversation. */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { log } from '../core/log';
import {
  conversationRemoved,
  getSelectedConversationKey,
  type WithConversations,
} from './conversations';

/** The two URLs belong to the record: they end with it. */
export interface StagedAttachment {
  readonly file: File;
  /** Bytes. */
  readonly size: number;
  /** Tells the files of one conversation apart. */
  readonly fileName: string;
  readonly contentType: string;
  /** The preview's object URL; empty without one. */
  readonly url: string;
  /** A video's own object URL. */
  readonly videoUrl?: string;
  readonly isVoiceMessage: boolean;
  readonly caption?: string;
  readonly fileSize: null;
  readonly screenshot: null;
  readonly thumbnail: null;
}

export interface VoiceRecording {
  readonly blob: Blob;
  /** Seconds. */
  readonly duration: number;
}

export interface StagedAttachmentsState {
  /**
   * Keyed by conversation. Removing files one by one can leave an empty list behind, while
   * removing all deletes the key, so readers must cope with both.
   */
  stagedAttachments: Record<string, StagedAttachment[]>;
  /** How many more are being prepared. */
  onTheirWay: Record<string, number>;
  /** Each waits to be sent or deleted. */
  recordings: Record<string, VoiceRecording>;
}

/**
 * A function, so that each store gets records of its own. The slice calls it for its initial state
 * too.
 */
export const getEmptyStagedAttachmentsState = (): StagedAttachmentsState => ({
  stagedAttachments: {},
  onTheirWay: {},
  recordings: {},
});

interface OfConversation {
  readonly conversationKey: string;
}

const stagedAttachmentsSlice = createSlice({
  name: 'stagedAttachments',
  initialState: getEmptyStagedAttachmentsState,
  reducers: {
    // Takes a difference, not a total: from nothing, a `by` of 3 gives 3, and then -1 gives 2.
    // Nothing stops the count at 0, so whoever adds must later take away the same number.
    // `conversationRemoved` leaves the count alone; if it were cleared there, a late -1 would
    // start from 0 and give -1.
    changeFilesOnTheirWay(
      { onTheirWay },
      { payload }: PayloadAction<OfConversation & { readonly by: number }>,
    ) {
      const { conversationKey, by } = payload;
      onTheirWay[conversationKey] = (onTheirWay[conversationKey] ?? 0) + by;
    },
    addStagedAttachmentsInConversation(
      { stagedAttachments },
      { payload }: PayloadAction<OfConversation & { readonly newAttachments: StagedAttachment[] }>,
    ) {
      const { conversationKey, newAttachments } = payload;
      const staged = stagedAttachments[conversationKey] ?? [];
      if (newAttachments.length === 0) {
        return;
      }
      // Refuses the whole batch, not just the voice note: with a picture staged, a voice note and
      // a film that come together both stay out.
      if (staged.length > 0 && newAttachments.some(({ isVoiceMessage }) => isVoiceMessage)) {
        log.warn('A voice note cannot be sent with other attachments');
        return;
      }
      const names = new Set<string>();
      // The first of each name wins, and staged files come before new ones. With 'picture' staged,
      // adding 'picture' and 'film' gives the staged picture and the film. The name has to be
      // unique because removing and captioning find a file by it.
      stagedAttachments[conversationKey] = [...staged, ...newAttachments].filter(({ fileName }) => {
        const isFirst = !names.has(fileName);
        names.add(fileName);
        return isFirst;
      });
    },
    removeAllStagedAttachmentsInConversation(
      state,
      { payload: { conversationKey } }: PayloadAction<OfConversation>,
    ) {
      removeAll(state, conversationKey);
    },
    removeStagedAttachmentInConversation(
      { stagedAttachments },
      { payload }: PayloadAction<OfConversation & { readonly filename: string }>,
    ) {
      const staged = stagedAttachments[payload.conversationKey] ?? [];
      const index = staged.findIndex(({ fileName }) => fileName === payload.filename);
      // An unknown name gives -1, and `splice` would count that from the end and take the last
      // file, so the number to remove is then 0. What `splice` returns are the removed records,
      // whose URLs are released here.
      staged.splice(index, index < 0 ? 0 : 1).forEach(releaseUrls);
    },
    captionStagedAttachment(
      { stagedAttachments },
      {
        payload: { conversationKey, filename, caption },
      }: PayloadAction<OfConversation & { readonly filename: string; readonly caption: string }>,
    ) {
      const staged = stagedAttachments[conversationKey];
      const attachment = staged?.find(({ fileName }) => fileName === filename);
      if (attachment) {
        // The reducer works on a draft, which is why a `readonly` field can be set. The stored
        // record is not touched; a copy with the caption takes its place and carries the same URLs
        // on, so none may be revoked here.
        attachment.caption = caption;
      }
    },
    keepRecordingInConversation(
      { recordings },
      { payload }: PayloadAction<OfConversation & { readonly recording: VoiceRecording }>,
    ) {
      // A conversation has one recording at most: a new one replaces the one before.
      recordings[payload.conversationKey] = payload.recording;
    },
    removeRecordingInConversation({ recordings }, { payload }: PayloadAction<OfConversation>) {
      delete recordings[payload.conversationKey];
    },
  },
  extraReducers: builder => {
    // A conversation that goes takes its files and its recording with it. The action belongs to
    // the conversations, so nobody has to clean up here separately.
    builder.addCase(conversationRemoved, (state, { payload: id }) => {
      removeAll(state, id);
      delete state.recordings[id];
    });
  },
});

function removeAll({ stagedAttachments }: StagedAttachmentsState, conversationKey: string): void {
  // The URLs must be released while the records are still there to name them. An object URL that
  // is not revoked keeps its file in memory as long as the page lives.
  stagedAttachments[conversationKey]?.forEach(releaseUrls);
  delete stagedAttachments[conversationKey];
}

function releaseUrls({ url, videoUrl }: Pick<StagedAttachment, 'url' | 'videoUrl'>): void {
  for (const objectUrl of [url, videoUrl]) {
    // A file without a preview or a video has nothing to revoke.
    if (objectUrl) {
      URL.revokeObjectURL(objectUrl);
    }
  }
}

export const stagedAttachmentsReducer = stagedAttachmentsSlice.reducer;

export const {
  addStagedAttachmentsInConversation,
  captionStagedAttachment,
  changeFilesOnTheirWay,
  keepRecordingInConversation,
  removeAllStagedAttachmentsInConversation,
  removeRecordingInConversation,
  removeStagedAttachmentInConversation,
} = stagedAttachmentsSlice.actions;

interface WithStagedAttachments {
  readonly stagedAttachments: StagedAttachmentsState;
}

/**
 * Shared, so that an open conversation without files gives the same list at each call.
 */
const NOTHING_STAGED: readonly StagedAttachment[] = [];

export const getStagedAttachmentsState = (state: WithStagedAttachments) => state.stagedAttachments;

export const countFilesOnTheirWay = (state: WithStagedAttachments, conversationKey: string) =>
  state.stagedAttachments.onTheirWay[conversationKey] ?? 0;

export const getRecordingOfConversation = (
  state: WithStagedAttachments,
  conversationKey: string,
): VoiceRecording | undefined => state.stagedAttachments.recordings[conversationKey];

/** Nothing while no conversation is open. */
export function getStagedAttachmentsForCurrentConversation(
  state: WithStagedAttachments & WithConversations,
): readonly StagedAttachment[] | undefined {
  // Undefined means that no conversation is open, an empty list that the open one has no files.
  const key = getSelectedConversationKey(state);
  return key ? (state.stagedAttachments.stagedAttachments[key] ?? NOTHING_STAGED) : undefined;
}
