import { expect, test } from 'vitest';
import { ECKeyPair } from '../../../core/closed-group-keys';
import { fromHexToArray } from '../../../core/encoding';
import { OstrelService } from '../../../core/schema';
import {
  ClosedGroupAddedMembersMessage,
  ClosedGroupEncryptionPairMessage,
  ClosedGroupEncryptionPairReplyMessage,
  ClosedGroupMemberLeftMessage,
  ClosedGroupNameChangeMessage,
  ClosedGroupNewMessage,
  ClosedGroupRemovedMembersMessage,
} from './closed-group-control';
import { ClosedGroupVisibleMessage } from './closed-group-message';
import {
  ConfigurationMessage,
  ConfigurationMessageClosedGroup,
  ConfigurationMessageContact,
} from './configuration-message';
import {
  CallMessage,
  DataExtractionNotificationMessage,
  ExpirationTimerUpdateMessage,
  MessageRequestResponse,
  ReadReceiptMessage,
  TypingMessage,
  UnsendMessage,
} from './control-messages';
import type { ContentMessage } from './message';
import { VisibleMessage } from './visible-message';

const { ClosedGroupControlMessage } = OstrelService.DataMessage;
const DAYS = 86_400_000;
const timestamp = 1_700_000_000_000;
const ALICE = `c7${'a1'.repeat(32)}`;
const BOB = `c7${'b2'.repeat(32)}`;
const GROUP = `c7${'d3'.repeat(32)}`;
const keypair = new ECKeyPair(new Uint8Array(32).fill(1), new Uint8Array(32).fill(2));
const noKeys = new ECKeyPair(new Uint8Array(), new Uint8Array());

/** Both sides as a peer reads them. */
function expectContent(message: ContentMessage, expected: OstrelService.Content.Properties): void {
  const { decode, encode } = OstrelService.Content;
  expect(decode(message.plainTextBuffer())).toEqual(decode(encode(expected).finish()));
}

const bytes = (...ids: string[]) => ids.map(id => fromHexToArray(id));

test('a message without values has its time only', () => {
  const message = new VisibleMessage({ timestamp, body: '', expireTimer: 0, zefuProfile: {} });
  expect(message.identifier).toMatch(/^[0-9a-f-]{36}$/);
  expectContent(message, { dataMessage: { timestamp } });
});

test('a chat message carries all that it is given', () => {
  const pointer = { id: '1234', contentType: 'image/png', url: 'http://files.test/files/1234' };
  const message = new VisibleMessage({
    timestamp,
    identifier: 'stored',
    body: 'hello',
    attachments: [pointer],
    expireTimer: 3600,
    quote: {
      id: '1600000000000',
      author: BOB,
      text: 'before',
      attachments: [
        { contentType: 'image/png', fileName: null, thumbnail: pointer },
        { contentType: 'image/png', thumbnail: null },
      ],
    },
    zefuProfile: { displayName: 'Alice', avatarPointer: 'http://a', profileKey: Uint8Array.of(7) },
    preview: [{ url: 'https://example.org', title: 'Example' }],
    payment: { amount: '5', txnId: 't' },
  });
  expect(message.identifier).toBe('stored');
  const dataMessage = {
    timestamp,
    body: 'hello',
    attachments: [pointer],
    expireTimer: 3600,
    quote: {
      id: 1_600_000_000_000,
      author: BOB,
      text: 'before',
      attachments: [{ contentType: 'image/png', thumbnail: pointer }, { contentType: 'image/png' }],
    },
    profile: { displayName: 'Alice', profilePicture: 'http://a' },
    profileKey: Uint8Array.of(7),
    preview: [{ url: 'https://example.org', title: 'Example' }],
    payment: { amount: '5', txnId: 't' },
  };
  expectContent(message, { dataMessage });
});

const context = {
  id: new TextEncoder().encode(`__vintrocale_group__!${GROUP}`),
  type: OstrelService.GroupContext.Type.DELIVER,
};

test('a chat message in a closed group names the group', () => {
  const chatMessage = new VisibleMessage({ timestamp, body: 'hello' });
  const message = new ClosedGroupVisibleMessage({ chatMessage, groupId: GROUP });
  expect(message.identifier).toBe(chatMessage.identifier);
  expectContent(message, { dataMessage: { timestamp, body: 'hello', group: context } });
});

const { MEMBERS_ADDED, MEMBERS_REMOVED, MEMBER_LEFT, NAME_CHANGE, NEW, ENCRYPTION_KEY_PAIR } =
  ClosedGroupControlMessage.Type;
const wrapper = { publicKey: fromHexToArray(BOB), encryptedKeyPair: Uint8Array.of(1, 2) };
const group = { timestamp, groupId: GROUP };

test.each([
  [
    new ClosedGroupNewMessage({
      ...group,
      name: 'Friends',
      members: [ALICE, BOB],
      admins: [ALICE],
      keypair,
      expireTimer: 0,
    }),
    {
      type: NEW,
      publicKey: fromHexToArray(GROUP),
      name: 'Friends',
      members: bytes(ALICE, BOB),
      admins: bytes(ALICE),
      expireTimer: 0,
      encryptionKeyPair: {
        publicKey: keypair.publicKeyData,
        privateKey: keypair.privateKeyData,
      },
    },
  ],
  [
    new ClosedGroupAddedMembersMessage({ ...group, addedMembers: [BOB] }),
    { type: MEMBERS_ADDED, members: bytes(BOB) },
  ],
  [
    new ClosedGroupRemovedMembersMessage({ ...group, removedMembers: [BOB] }),
    { type: MEMBERS_REMOVED, members: bytes(BOB) },
  ],
  [
    new ClosedGroupNameChangeMessage({ ...group, name: 'Foes' }),
    { type: NAME_CHANGE, name: 'Foes' },
  ],
  [new ClosedGroupMemberLeftMessage(group), { type: MEMBER_LEFT }],
  [
    new ClosedGroupEncryptionPairMessage({ ...group, encryptedKeyPairs: [wrapper] }),
    { type: ENCRYPTION_KEY_PAIR, wrappers: [wrapper] },
  ],
  [
    new ClosedGroupEncryptionPairReplyMessage({ ...group, encryptedKeyPairs: [wrapper] }),
    { type: ENCRYPTION_KEY_PAIR, wrappers: [wrapper], publicKey: fromHexToArray(GROUP) },
  ],
])('%o changes the group', (message, control) => {
  expect(message.ttl()).toBe(14 * DAYS);
  expectContent(message, {
    dataMessage: { timestamp, group: context, closedGroupControlMessage: control },
  });
});

const uuid = 'd4f0b7a2-0000-4000-8000-000000000000';

test.each([
  [
    new ReadReceiptMessage({ timestamp, timestamps: [987_654_321, 123_456_789] }),
    14 * DAYS,
    { receiptMessage: { type: 1, timestamp: [987_654_321, 123_456_789] } },
  ],
  [
    new TypingMessage({ timestamp, isTyping: false, typingTimestamp: 111_111_111 }),
    20_000,
    { typingMessage: { action: 1, timestamp: 111_111_111 } },
  ],
  [
    new UnsendMessage({ timestamp, author: ALICE }),
    14 * DAYS,
    { unsendMessage: { timestamp, author: ALICE } },
  ],
  [
    new MessageRequestResponse({ timestamp, isApproved: true }),
    14 * DAYS,
    { messageRequestResponse: { isApproved: true } },
  ],
  [
    new DataExtractionNotificationMessage({ timestamp, referencedAttachmentTimestamp: 5 }),
    14 * DAYS,
    { dataExtractionNotification: { type: 2, timestamp: 5 } },
  ],
  [
    new CallMessage({ timestamp, type: OstrelService.CallMessage.Type.END_CALL, uuid }),
    300_000,
    { callMessage: { type: 5, uuid } },
  ],
  [
    new ExpirationTimerUpdateMessage({ timestamp, expireTimer: null, syncTarget: BOB }),
    14 * DAYS,
    { dataMessage: { flags: 2, syncTarget: BOB, timestamp } },
  ],
])('%o has its own content and lifetime', (message, ttl, content) => {
  expect(message.ttl()).toBe(ttl);
  expectContent(message, content);
});

test('a configuration message carries contacts and groups', () => {
  const contact = { publicKey: BOB, displayName: 'Bob', profileKey: null, isApproved: true };
  const closedGroup = { publicKey: GROUP, name: 'Friends', encryptionKeyPair: keypair };
  const message = new ConfigurationMessage({
    timestamp,
    activeClosedGroups: [
      new ConfigurationMessageClosedGroup({ ...closedGroup, members: [ALICE], admins: [ALICE] }),
    ],
    activeOpenGroups: ['http://rooms.test/main?public_key=00'],
    displayName: 'Alice',
    contacts: [new ConfigurationMessageContact(contact)],
  });
  expectContent(message, {
    configurationMessage: {
      displayName: 'Alice',
      openGroups: ['http://rooms.test/main?public_key=00'],
      contacts: [{ publicKey: fromHexToArray(BOB), name: 'Bob', isApproved: true }],
      closedGroups: [
        {
          publicKey: fromHexToArray(GROUP),
          name: 'Friends',
          encryptionKeyPair: {
            publicKey: keypair.publicKeyData,
            privateKey: keypair.privateKeyData,
          },
          members: bytes(ALICE),
          admins: bytes(ALICE),
        },
      ],
    },
  });
});

const newGroup = { ...group, name: 'Friends', members: [ALICE], keypair, expireTimer: 0 };
const configured = {
  publicKey: GROUP,
  name: 'Friends',
  encryptionKeyPair: keypair,
  members: [ALICE],
};

test.each([
  [() => new VisibleMessage({ timestamp, identifier: '' }), 'Cannot set empty identifier'],
  [() => new VisibleMessage({ timestamp: 0 }), 'Cannot set undefined timestamp'],
  [
    () => new ClosedGroupMemberLeftMessage({ timestamp, groupId: 'nobody' }),
    'Invalid pubkey string passed: nobody',
  ],
  [() => new ClosedGroupNewMessage({ ...newGroup, admins: [] }), 'Admins must be set'],
  [
    () => new ClosedGroupNewMessage({ ...newGroup, admins: [BOB] }),
    'Admins must all be members of the group',
  ],
  [
    () => new ClosedGroupNewMessage({ ...newGroup, admins: [ALICE], keypair: noKeys }),
    'PrivKey or pubkey is empty and cannot be',
  ],
  [
    () => new CallMessage({ timestamp, uuid, type: OstrelService.CallMessage.Type.OFFER }),
    'sdps must be set unless this is a END_CALL type message',
  ],
  [
    () => new ConfigurationMessageClosedGroup({ ...configured, admins: [BOB] }),
    'some admins are not members',
  ],
  [
    () =>
      new ConfigurationMessageClosedGroup({
        ...configured,
        admins: [ALICE],
        encryptionKeyPair: noKeys,
      }),
    'Encryption key pair looks invalid',
  ],
  [
    () => new ConfigurationMessageContact({ publicKey: BOB, displayName: '' }),
    'displayName must be set or undefined',
  ],
])('%s fails with "%s"', (construct, error) => {
  expect(construct).toThrow(error);
});
