/** The messages that one service node keeps, in the order in which it received them. */
import { createHash } from 'node:crypto';

export interface Message {
  readonly hash: string;
  /** 64 hex digits, without the prefix that account ids have. */
  readonly id: string;
  readonly namespace: number;
  /** Base64, as it was sent. */
  readonly data: string;
  readonly timestamp: number;
  readonly expiration: number;
}

/** A client that gets nearly as many asks again at once. */
const MOST_PER_REPLY = 100;
/** Of base64. Clients refuse endless replies: a stranger's few large messages would keep all others from an account. */
const MOST_CHARACTERS_PER_REPLY = 8_000_000;

/** Equal for a message that is sent again, so that nobody receives it twice. */
export function hashOfMessage(id: string, namespace: number, data: string): string {
  const hash = createHash('sha256').update(`${id}${namespace} `).update(data);
  return hash.digest('base64').replace('=', '');
}

export class MessageStore {
  readonly #messages = new Map<string, Map<string, Message>>();

  add(message: Message): void {
    const messages = this.#keptFor(message.id);
    if (!messages.has(message.hash)) {
      messages.set(message.hash, message);
    }
  }

  allOf(id: string): Message[] {
    return [...this.#keptFor(id).values()];
  }

  /** What came after the message `lastHash`, or everything when that one is not known (any more). */
  after(id: string, namespace: number, lastHash: string): Message[] {
    const messages = this.allOf(id).filter(message => message.namespace === namespace);
    const last = messages.findIndex(({ hash }) => hash === lastHash);
    const next = messages.slice(last + 1, last + 1 + MOST_PER_REPLY);
    let characters = 0;
    // The first one goes out whatever its length.
    const end = next.findIndex(({ data }, index) => {
      characters += data.length;
      return index > 0 && characters > MOST_CHARACTERS_PER_REPLY;
    });
    return end === -1 ? next : next.slice(0, end);
  }

  /** Returns those of the hashes that were here. */
  delete(id: string, hashes: readonly string[]): string[] {
    const messages = this.#keptFor(id);
    return hashes.filter(hash => messages.delete(hash));
  }

  #keptFor(id: string): Map<string, Message> {
    const messages = this.#messages.get(id) ?? new Map<string, Message>();
    this.#messages.set(id, messages);
    const now = Date.now();
    for (const { hash, expiration } of messages.values()) {
      if (expiration <= now) {
        messages.delete(hash);
      }
    }
    return messages;
  }
}
