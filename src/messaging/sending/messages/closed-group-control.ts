/** What changes a closed group: its creation, name, members and key pair. */
import type { ECKeyPair } from '../../../core/closed-group-keys';
import { fromHexToArray } from '../../../core/encoding';
import { OstrelService } from '../../../core/schema';
import {
  ClosedGroupMessage,
  type ClosedGroupMessageParams,
  groupContext,
} from './closed-group-message';
import { requireFilled } from './message';

const { Type } = OstrelService.DataMessage.ClosedGroupControlMessage;

type Control = OstrelService.DataMessage.ClosedGroupControlMessage.Properties;
type KeyPairWrapper = OstrelService.DataMessage.ClosedGroupControlMessage.KeyPairWrapper;

abstract class ClosedGroupControlMessage extends ClosedGroupMessage {
  protected abstract controlProto(): Control;

  /** With time and group signed, nobody can send an old change once more as a new one, nor to another group. */
  dataProto(): OstrelService.DataMessage.Properties {
    return {
      timestamp: this.timestamp,
      group: groupContext(this.groupId),
      closedGroupControlMessage: this.controlProto(),
    };
  }
}

/** Travels one-to-one, to each member of a new group and to each new member of an old one. */
export class ClosedGroupNewMessage extends ClosedGroupControlMessage {
  readonly name: string;
  readonly members: readonly string[];
  readonly admins: readonly string[];
  readonly keypair: ECKeyPair;
  /** Seconds. */
  readonly expireTimer: number;

  constructor(
    params: ClosedGroupMessageParams & {
      readonly name: string;
      readonly members: readonly string[];
      readonly admins: readonly string[];
      readonly keypair: ECKeyPair;
      readonly expireTimer: number;
    },
  ) {
    super(params);
    const { name, members, admins, keypair, expireTimer } = params;
    requireFilled(admins, 'Admins must be set');
    requireFilled(members, 'Members must be set');
    if (!ClosedGroupMessage.areAdminsMembers(admins, members)) {
      throw new Error('Admins must all be members of the group');
    }
    requireFilled(name, 'Name must cannot be empty');
    requireFilled(keypair.privateKeyData, 'PrivKey or pubkey is empty and cannot be');
    requireFilled(keypair.publicKeyData, 'PrivKey or pubkey is empty and cannot be');
    this.name = name;
    this.members = members;
    this.admins = admins;
    this.keypair = keypair;
    this.expireTimer = expireTimer;
  }

  protected controlProto(): Control {
    return {
      type: Type.NEW,
      publicKey: this.groupId.toArray(),
      name: this.name,
      admins: this.admins.map(fromHexToArray),
      members: this.members.map(fromHexToArray),
      expireTimer: this.expireTimer,
      encryptionKeyPair: {
        publicKey: this.keypair.publicKeyData,
        privateKey: this.keypair.privateKeyData,
      },
    };
  }
}

export class ClosedGroupAddedMembersMessage extends ClosedGroupControlMessage {
  readonly addedMembers: readonly string[];

  constructor(params: ClosedGroupMessageParams & { readonly addedMembers: readonly string[] }) {
    super(params);
    requireFilled(params.addedMembers, 'addedMembers cannot be empty');
    this.addedMembers = params.addedMembers;
  }

  protected controlProto(): Control {
    return { type: Type.MEMBERS_ADDED, members: this.addedMembers.map(fromHexToArray) };
  }
}

export class ClosedGroupRemovedMembersMessage extends ClosedGroupControlMessage {
  readonly removedMembers: readonly string[];

  constructor(params: ClosedGroupMessageParams & { readonly removedMembers: readonly string[] }) {
    super(params);
    requireFilled(params.removedMembers, 'removedMembers cannot be empty');
    this.removedMembers = params.removedMembers;
  }

  protected controlProto(): Control {
    return { type: Type.MEMBERS_REMOVED, members: this.removedMembers.map(fromHexToArray) };
  }
}

export class ClosedGroupNameChangeMessage extends ClosedGroupControlMessage {
  readonly name: string;

  constructor(params: ClosedGroupMessageParams & { readonly name: string }) {
    super(params);
    requireFilled(params.name, 'name cannot be empty');
    this.name = params.name;
  }

  protected controlProto(): Control {
    return { type: Type.NAME_CHANGE, name: this.name };
  }
}

export class ClosedGroupMemberLeftMessage extends ClosedGroupControlMessage {
  protected controlProto(): Control {
    return { type: Type.MEMBER_LEFT };
  }
}

/** Hands the group a new key pair, sealed to each member. */
export class ClosedGroupEncryptionPairMessage extends ClosedGroupControlMessage {
  readonly encryptedKeyPairs: readonly KeyPairWrapper[];

  constructor(
    params: ClosedGroupMessageParams & { readonly encryptedKeyPairs: readonly KeyPairWrapper[] },
  ) {
    super(params);
    requireFilled(params.encryptedKeyPairs, 'EncryptedKeyPairs cannot be empty');
    this.encryptedKeyPairs = params.encryptedKeyPairs;
  }

  protected controlProto(): Control {
    return { type: Type.ENCRYPTION_KEY_PAIR, wrappers: [...this.encryptedKeyPairs] };
  }
}

/** Travels one-to-one, to a member who was just added. */
export class ClosedGroupEncryptionPairReplyMessage extends ClosedGroupEncryptionPairMessage {
  protected override controlProto(): Control {
    return { ...super.controlProto(), publicKey: this.groupId.toArray() };
  }
}
