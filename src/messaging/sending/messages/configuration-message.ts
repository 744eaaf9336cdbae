/** Our profile, contacts and groups, for our own other devices. */
import type { ECKeyPair } from '../../../core/closed-group-keys';
import { fromHexToArray } from '../../../core/encoding';
import { PubKey } from '../../../core/pubkey';
import type { OstrelService } from '../../../core/schema';
import { ClosedGroupMessage } from './closed-group-message';
import { ContentMessage, type MessageParams, requireFilled } from './message';

type Schema = OstrelService.ConfigurationMessage.Properties;

export interface ConfigurationMessageParams extends MessageParams {
  readonly activeClosedGroups: readonly ConfigurationMessageClosedGroup[];
  /** The complete URLs of the rooms that we are in. */
  readonly activeOpenGroups: readonly string[];
  readonly displayName: string;
  /** The URL of our avatar. */
  readonly profilePicture?: string;
  readonly profileKey?: Uint8Array;
  readonly contacts: readonly ConfigurationMessageContact[];
}

export class ConfigurationMessage extends ContentMessage {
  readonly activeClosedGroups;
  readonly activeOpenGroups;
  readonly displayName;
  readonly profilePicture;
  readonly profileKey;
  readonly contacts;

  constructor(params: ConfigurationMessageParams) {
    super(params);
    requireFilled(params.displayName, 'displayName must be set');
    this.activeClosedGroups = params.activeClosedGroups;
    this.activeOpenGroups = params.activeOpenGroups;
    this.displayName = params.displayName;
    this.profilePicture = params.profilePicture;
    this.profileKey = params.profileKey;
    this.contacts = params.contacts;
  }

  contentProto(): OstrelService.Content.Properties {
    return { configurationMessage: this.configurationProto() };
  }

  protected configurationProto(): Schema {
    return {
      closedGroups: this.activeClosedGroups.map(group => group.toProto()),
      openGroups: [...this.activeOpenGroups],
      displayName: this.displayName,
      profilePicture: this.profilePicture,
      profileKey: this.profileKey,
      contacts: this.contacts.map(contact => contact.toProto()),
    };
  }
}

export interface ConfigurationMessageContactParams {
  readonly publicKey: string;
  readonly displayName: string;
  readonly profilePictureURL?: string | null;
  readonly profileKey?: Uint8Array | null;
  readonly isApproved?: boolean;
  readonly isBlocked?: boolean;
  readonly didApproveMe?: boolean;
}

export class ConfigurationMessageContact {
  readonly id: PubKey;

  constructor(private readonly params: ConfigurationMessageContactParams) {
    this.id = new PubKey(params.publicKey);
    requireFilled(params.displayName, 'displayName must be set or undefined');
    requireFilled(
      params.profilePictureURL ?? 'none',
      'profilePictureURL must either undefined or not empty',
    );
    requireFilled(params.profileKey ?? 'none', 'profileKey must either undefined or not empty');
  }

  toProto(): OstrelService.ConfigurationMessage.Contact.Properties {
    const { displayName, profilePictureURL, profileKey } = this.params;
    const { isApproved, isBlocked, didApproveMe } = this.params;
    return {
      publicKey: this.id.toArray(),
      name: displayName,
      profilePicture: profilePictureURL ?? undefined,
      profileKey: profileKey ?? undefined,
      isApproved,
      isBlocked,
      didApproveMe,
    };
  }
}

export interface ConfigurationMessageClosedGroupParams {
  readonly publicKey: string;
  readonly name: string;
  readonly encryptionKeyPair: ECKeyPair;
  readonly members: readonly string[];
  readonly admins: readonly string[];
}

export class ConfigurationMessageClosedGroup {
  private readonly id: PubKey;

  constructor(private readonly params: ConfigurationMessageClosedGroupParams) {
    const { publicKey, name, encryptionKeyPair, members, admins } = params;
    this.id = new PubKey(publicKey);
    requireFilled(encryptionKeyPair?.publicKeyData, 'Encryption key pair looks invalid');
    requireFilled(encryptionKeyPair?.privateKeyData, 'Encryption key pair looks invalid');
    requireFilled(name, 'name must be set');
    requireFilled(members, 'members must be set');
    requireFilled(admins, 'admins must be set');
    if (!ClosedGroupMessage.areAdminsMembers(admins, members)) {
      throw new Error('some admins are not members');
    }
  }

  toProto(): OstrelService.ConfigurationMessage.ClosedGroup.Properties {
    const { name, encryptionKeyPair, members, admins } = this.params;
    return {
      publicKey: this.id.toArray(),
      name,
      encryptionKeyPair: {
        publicKey: encryptionKeyPair.publicKeyData,
        privateKey: encryptionKeyPair.privateKeyData,
      },
      members: members.map(fromHexToArray),
      admins: admins.map(fromHexToArray),
    };
  }
}
