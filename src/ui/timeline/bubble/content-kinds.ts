/**
 * What a message can have besides its text. Each kind has one component, which is entered here; one without a component
 * is not drawn.
 */
import type { ComponentType } from 'react';
import type {
  PropsForGroupInvitation,
  PropsForPayment,
  PropsForSharedContact,
} from '../../../state/message-props';
import { MessageAttachment } from '../attachments/MessageAttachment';
import { GroupInvitation } from '../cards/GroupInvitation';

interface ContentKinds {
  /** Stands above the text. Its pictures wait for `IsMessageVisibleContext`. */
  readonly attachments?: ComponentType<{ readonly messageId: string }>;
  /** Stands between the attachments and the text. */
  readonly linkPreview?: ComponentType<{ readonly messageId: string }>;

  /** Cards stand in the place of the whole bubble. */
  readonly invitation?: ComponentType<PropsForGroupInvitation>;
  readonly payment?: ComponentType<PropsForPayment>;
  readonly sharedContact?: ComponentType<
    PropsForSharedContact & { readonly isDetailView?: boolean }
  >;
}

export const contentKinds: ContentKinds = {
  attachments: MessageAttachment,
  invitation: GroupInvitation,
};
