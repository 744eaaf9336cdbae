/** The messages that were accepted for sending and are not finished yet. They outlive a restart. */
import { log } from '../../core/log';
import { PubKey } from '../../core/pubkey';
import { getPendingMessages, savePendingMessages } from '../../data/pending-messages';
import { storeOnceThereIsRoom } from '../conversations/full-disk';
import type { ContentMessage } from './messages/message';
import { MessageUtils, type RawMessage } from './raw-message';

/** The copy for our own devices has the identifier of its original, and so has each invitation into a new group. */
const isSame = (one: RawMessage, other: RawMessage) =>
  one.device === other.device && one.identifier === other.identifier;

/** Runs once the message is stored on its swarm. It is forgotten at a restart. */
export type SentCallback = (message: RawMessage) => Promise<void>;

export class PendingMessageCache {
  /** In the order in which they were added. */
  private messages: RawMessage[] = [];
  private readonly callbacks = new WeakMap<RawMessage, SentCallback>();
  private loading: Promise<void> | undefined;
  private writing: Promise<void> = Promise.resolve();
  private nextWrite: Promise<void> | undefined;

  async getAllPending(): Promise<readonly RawMessage[]> {
    await this.load();
    return this.messages;
  }

  async getForDevice(device: PubKey): Promise<RawMessage[]> {
    await this.load();
    return this.messages.filter(message => message.device === device.key);
  }

  /** Each destination once, in the order of its first message. */
  async getDevices(): Promise<PubKey[]> {
    await this.load();
    const devices = new Set(this.messages.map(({ device }) => device));
    return [...devices].flatMap(device => PubKey.from(device) ?? []);
  }

  /** Completes when the message is stored. One that is there already stays as it is. */
  async add(
    destination: PubKey,
    message: ContentMessage,
    sentCb?: SentCallback,
    isGroup = false,
  ): Promise<RawMessage> {
    await this.load();
    const rawMessage = MessageUtils.toRawMessage(destination, message, isGroup);
    if (this.find(rawMessage)) {
      return rawMessage;
    }
    this.messages.push(rawMessage);
    if (sentCb) {
      this.callbacks.set(rawMessage, sentCb);
    }
    try {
      await this.save();
    } catch (error) {
      // The caller tells the user that it failed: it must not go out all the same.
      this.drop(rawMessage);
      throw error;
    }
    return rawMessage;
  }

  /** Gives what is left, or nothing when there was no such message. */
  async remove(message: RawMessage): Promise<readonly RawMessage[] | undefined> {
    await this.load();
    if (!this.find(message)) {
      return undefined;
    }
    this.drop(message);
    // The next start would send it once more.
    await storeOnceThereIsRoom(() => this.save());
    return this.messages;
  }

  async clear(): Promise<void> {
    await this.load();
    this.messages = [];
    await this.save();
  }

  find(message: RawMessage): RawMessage | undefined {
    return this.messages.find(pending => isSame(pending, message));
  }

  getCallback(message: RawMessage): SentCallback | undefined {
    return this.callbacks.get(message);
  }

  private drop(message: RawMessage): void {
    this.messages = this.messages.filter(pending => !isSame(pending, message));
  }

  /** A failed read is tried again by whoever needs the list next. */
  private load(): Promise<void> {
    this.loading ??= getPendingMessages().then(
      messages => {
        this.messages = messages;
      },
      error => {
        log.error('Could not read the pending messages:', error);
        this.loading = undefined;
        throw error;
      },
    );
    return this.loading;
  }

  /** One write takes all that changed while it waited for the one before it. */
  private save(): Promise<void> {
    this.nextWrite ??= this.writing
      .catch(() => {})
      .then(() => {
        this.nextWrite = undefined;
        this.writing = savePendingMessages(this.messages);
        return this.writing;
      });
    return this.nextWrite;
  }
}
