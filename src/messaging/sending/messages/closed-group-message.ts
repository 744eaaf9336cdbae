/** What is said in a closed group. It is sealed to the group's key pair. */
import { PubKey } from '../../../core/pubkey';
import { OstrelService } from '../../../core/schema';
import { DataMessage, type MessageParams } from './message';
import type { VisibleMessage } from './visible-message';

const { GroupContext } = OstrelService;

export interface ClosedGroupMessageParams extends MessageParams {
  readonly groupId: string | PubKey;
}

export abstract class ClosedGroupMessage extends DataMessage {
  readonly groupId: PubKey;

  constructor(params: ClosedGroupMessageParams) {
    super(params);
    this.groupId = PubKey.cast(params.groupId);
  }

  static areAdminsMembers(admins: readonly string[], members: readonly string[]): boolean {
    return admins.every(admin => members.includes(admin));
  }
}

export class ClosedGroupVisibleMessage extends ClosedGroupMessage {
  readonly chatMessage: VisibleMessage;

  constructor({
    chatMessage,
    groupId,
    identifier = chatMessage.identifier,
  }: {
    readonly chatMessage: VisibleMessage;
    readonly groupId: string | PubKey;
    readonly identifier?: string;
  }) {
    super({ timestamp: chatMessage.timestamp, identifier, groupId });
    this.chatMessage = chatMessage;
  }

  dataProto(): OstrelService.DataMessage.Properties {
    return { ...this.chatMessage.dataProto(), group: groupContext(this.groupId) };
  }
}

export function groupContext(groupId: PubKey): OstrelService.GroupContext.Properties {
  return {
    id: new TextEncoder().encode(PubKey.addVintrocalePrefixIfNeeded(groupId)),
    type: GroupContext.Type.DELIVER,
  };
}
