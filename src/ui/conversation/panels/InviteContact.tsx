/** Picks contacts for a group. The panel around it submits them through its handle. */
import type { Ref } from 'react';

export interface InviteContactHandle {
  /** Invites those who are ticked. */
  readonly onclick: () => void;
}

export function InviteContact(_props: {
  readonly conversationId: string;
  readonly ref?: Ref<InviteContactHandle>;
}) {
  return null;
}
