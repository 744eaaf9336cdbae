/** Who we are: our account id, our keys and our profile. */
import type { Ed25519KeyPair, IdentityKeyPair } from './account-keys';
import type { HexKeyPair } from './closed-group-keys';
import { fromHexToArray, toHex } from './encoding';
import { createHook } from './hook';
import { log } from './log';
import { PubKey } from './pubkey';

/** Where our identity and our keys are kept. */
export interface IdentitySources {
  /** Reads the item store. */
  getItemById(id: string): Promise<{ readonly value: unknown } | null | undefined>;
  /** Our account id, from the settings store. */
  getNumber(): string | undefined;
  /** Reads the settings store. */
  getSetting(key: string): unknown;
  /** The attributes of a conversation, from the conversation registry. */
  getConversation(id: string): OwnConversation | undefined;
  /** A closed group's newest stored key pair. */
  getLatestClosedGroupEncryptionKeyPair(groupId: string): Promise<HexKeyPair | null | undefined>;
}

export interface OwnConversation {
  readonly profile?: { readonly displayName?: string } | null;
  /** The URL of our encrypted avatar. */
  readonly avatarPointer?: string | null;
  /** In hex. */
  readonly profileKey?: string | null;
  /** Whether the account holds a name of the name service. */
  readonly isVynHolder?: boolean | number | null;
}

export const identitySources = createHook<IdentitySources>('own identity');

export interface Ed25519KeyPairHex {
  readonly pubKey: string;
  readonly privKey: string;
}

export interface OwnProfile {
  readonly displayName: string | undefined;
  readonly avatarPointer: string | undefined;
  readonly profileKey: Uint8Array | null;
}

/** What the store holds may lack the Ed25519 pair. */
type StoredIdentity = Pick<IdentityKeyPair, 'pubKey' | 'privKey'> & {
  readonly ed25519KeyPair?: Ed25519KeyPair;
};

const cachedIdentities = new WeakMap<IdentitySources, StoredIdentity>();

export function getOurPubKeyStrFromCache(): string {
  const ourNumber = identitySources.get().getNumber();
  if (!ourNumber) {
    throw new Error('ourNumber is not set');
  }
  return ourNumber;
}

export function getOurPubKeyFromCache(): PubKey {
  return PubKey.cast(getOurPubKeyStrFromCache());
}

/** Compares a text as it stands: our id in upper case is not ours. */
export function isUsFromCache(id: string | PubKey | undefined): boolean {
  if (!id) {
    throw new Error('pubKey is not set');
  }
  return (id instanceof PubKey ? id.key : id) === getOurPubKeyStrFromCache();
}

/** From ids by which single rooms know people to those of their accounts. */
let knownBlindedIds: ReadonlyMap<string, string> | undefined;

export function loadKnownBlindedKeys(accountIds: ReadonlyMap<string, string>): void {
  knownBlindedIds = accountIds;
}

/** As `isUsFromCache`, also of an id by which only a room knows us. */
export function isUsAnyWembFromCache(id: string): boolean {
  if (!PubKey.isBlinded(id)) {
    return isUsFromCache(id);
  }
  if (!knownBlindedIds) {
    throw new Error('loadKnownBlindedKeys must be called on app start');
  }
  return knownBlindedIds.get(id) === getOurPubKeyStrFromCache();
}

export async function getIdentityKeyPair(): Promise<StoredIdentity | undefined> {
  const sources = identitySources.get();
  const cached = cachedIdentities.get(sources);
  if (cached) {
    return cached;
  }
  const item = await sources.getItemById('identityKey');
  if (!item?.value) {
    return undefined;
  }
  const identity = readIdentity(item.value as StoredIdentity);
  cachedIdentities.set(sources, identity);
  return identity;
}

/** For a new account in the same page: it must not sign with the keys of an earlier one. */
export function forgetIdentityKeyPair(): void {
  cachedIdentities.delete(identitySources.get());
}

export async function getUserED25519KeyPair(): Promise<Ed25519KeyPairHex | undefined> {
  const keyPair = (await getIdentityKeyPair())?.ed25519KeyPair;
  return keyPair && { pubKey: toHex(keyPair.publicKey), privKey: toHex(keyPair.privateKey) };
}

export function getOurProfile(): OwnProfile | undefined {
  try {
    const { getSetting, getConversation } = identitySources.get();
    const conversation = getConversation(getSetting('primaryDevicePubKey') as string);
    if (!conversation?.profile) {
      throw new Error('our conversation has no profile');
    }
    const profileKey = fromHexToArray(conversation.profileKey ?? '');
    return {
      displayName: conversation.profile.displayName,
      avatarPointer: conversation.avatarPointer ?? undefined,
      profileKey: profileKey.length > 0 ? profileKey : null,
    };
  } catch (error) {
    log.error('Failed to get our profile:', error);
    return undefined;
  }
}

function readIdentity({ pubKey, privKey, ed25519KeyPair }: StoredIdentity): StoredIdentity {
  const publicKey = readBytes(ed25519KeyPair?.publicKey);
  const privateKey = readBytes(ed25519KeyPair?.privateKey);
  return publicKey.length > 0 && privateKey.length > 0
    ? { pubKey, privKey, ed25519KeyPair: { publicKey, privateKey } }
    : { pubKey, privKey };
}

/** Bytes that went through JSON come back as a map from index to byte. Such keys are in index order by themselves. */
function readBytes(stored: Uint8Array | Readonly<Record<string, number>> = {}): Uint8Array {
  return stored instanceof Uint8Array ? stored : Uint8Array.from(Object.values(stored));
}
