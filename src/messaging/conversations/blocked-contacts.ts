/** The contacts and secret groups that the user blocked. */
import { isUsFromCache } from '../../core/own-identity';
import { PubKey } from '../../core/pubkey';
import { Data } from '../../data/data';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { getConversation } from './registry';

type Id = string | PubKey;

/** A set of ids with a copy in the database. */
class BlockList {
  private ids = new Set<string>();
  /** When the user last decided about whom. */
  private decidedAt: Readonly<Record<string, number>> = {};

  constructor(private readonly itemId: string) {}

  async load(): Promise<void> {
    const item = await Data.getItemById(this.itemId);
    this.ids = new Set((item?.value || []) as string[]);
    const decisions = await Data.getItemById(`${this.itemId}-decisions`);
    this.decidedAt = (decisions?.value ?? {}) as Record<string, number>;
  }

  clear(): void {
    this.ids.clear();
    this.decidedAt = {};
  }

  async noteDecisions(ids: readonly Id[]): Promise<void> {
    const now = getNowWithNetworkOffset();
    const decisions = Object.fromEntries(ids.map(id => [PubKey.cast(id).key, now]));
    this.decidedAt = { ...this.decidedAt, ...decisions };
    await Data.createOrUpdateItem({ id: `${this.itemId}-decisions`, value: this.decidedAt });
  }

  isOutdated(id: Id, toldAt: number): boolean {
    return toldAt <= (this.decidedAt[PubKey.cast(id).key] ?? 0);
  }

  has(id: Id): boolean {
    return this.ids.has(id instanceof PubKey ? id.key : id.toLowerCase());
  }

  getAll(): string[] {
    return [...this.ids];
  }

  async add(id: Id): Promise<void> {
    const { key } = PubKey.cast(id);
    if (!this.ids.has(key)) {
      this.ids.add(key);
      await this.save();
    }
  }

  async remove(ids: readonly Id[]): Promise<void> {
    const keys = ids.map(id => PubKey.cast(id).key);
    if (keys.map(key => this.ids.delete(key)).includes(true)) {
      await this.save();
    }
  }

  private async save(): Promise<void> {
    await Data.createOrUpdateItem({ id: this.itemId, value: this.getAll() });
  }
}

const contacts = new BlockList('blocked');
const groups = new BlockList('blocked-groups');
let isLoaded = false;

async function load(): Promise<void> {
  if (!isLoaded) {
    await contacts.load();
    await groups.load();
    isLoaded = true;
  }
}

async function change(list: BlockList, id: Id, isBlocked: boolean): Promise<void> {
  await load();
  await (isBlocked ? list.add(id) : list.remove([id]));
}

async function decide(list: BlockList, id: Id, isBlocked: boolean): Promise<void> {
  await change(list, id, isBlocked);
  await list.noteDecisions([id]);
}

/** Asked at once, the lists are empty until they are loaded; what waits loads them first. */
export const BlockedNumberController = {
  load,
  reset(): void {
    isLoaded = false;
    contacts.clear();
    groups.clear();
  },
  isBlocked: (id: Id) => contacts.has(id),
  isGroupBlocked: (id: Id) => groups.has(id),
  /** We are never blocked, whatever the list says. */
  async isBlockedAsync(id: Id): Promise<boolean> {
    await load();
    return !isUsFromCache(id) && contacts.has(PubKey.cast(id));
  },
  block: (id: Id) => decide(contacts, id, true),
  unblock: (id: Id) => decide(contacts, id, false),
  blockGroup: (id: Id) => change(groups, id, true),
  unblockGroup: (id: Id) => change(groups, id, false),
  /** Another device of ours may tell something older than what the user has decided here since. */
  isOutdated: (id: Id, toldAt: number) => contacts.isOutdated(id, toldAt),
  setBlocked: (id: Id, isBlocked: boolean) => change(contacts, id, isBlocked),
  setGroupBlocked: (id: Id, isBlocked: boolean) => change(groups, id, isBlocked),
  /** Shows their conversations anew. */
  async unblockAll(ids: readonly Id[]): Promise<void> {
    await load();
    await contacts.remove(ids);
    await contacts.noteDecisions(ids);
    for (const id of ids) {
      getConversation(PubKey.cast(id).key)?.triggerUIRefresh();
    }
  },
  getBlockedNumbers: () => contacts.getAll(),
  getBlockedGroups: () => groups.getAll(),
};
