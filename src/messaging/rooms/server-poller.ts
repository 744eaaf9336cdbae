/** Asks one server for news of all our rooms there, as long as we have one. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { hasNetwork } from '../../core/page-globals';
import { sleepFor } from '../../core/promises';
import type { RoomLocation } from '../attachments/surroundings';
import {
  compactFetchEverything,
  getAllBase64AvatarForRooms,
  getAllMemberCount,
  groupRooms,
  type PolledRooms,
} from './compact-poll';
import {
  handleBase64AvatarUpdate,
  handleCompactPollResult,
  handleMemberCount,
} from './poll-results';

const pollForEverythingInterval = 10 * DURATION.SECONDS;
/** Between the parts of a long list. A server can have new ones for ever. */
const PAUSE_MS = DURATION.SECONDS;
const pollForRoomAvatarInterval = DURATION.DAYS;
const pollForMemberCountInterval = 10 * DURATION.MINUTES;

export class OpenGroupServerPoller {
  readonly serverUrl: string;
  /** By room id. Each joining has a mark of its own: what was asked for before somebody left does not count after it. */
  private readonly joinings = new Map<string, symbol>();
  private readonly abortHandle = new AbortController();
  private hasNewRoom = true;
  private readonly timers: readonly ReturnType<typeof setInterval>[];

  constructor(rooms: readonly RoomLocation[]) {
    const [first] = rooms;
    if (!first) {
      throw new Error('Empty roomInfos list');
    }
    this.serverUrl = first.serverUrl;
    for (const room of rooms) {
      this.assertIsHere(room);
      this.joinings.set(room.roomId, Symbol());
    }
    this.timers = [
      setInterval(this.poll, pollForEverythingInterval),
      setInterval(this.previewPerRoomPoll, pollForRoomAvatarInterval),
      setInterval(this.pollForAllMemberCount, pollForMemberCountInterval),
    ];
    this.poll();
  }

  addRoomToPoll(room: RoomLocation): void {
    this.assertIsHere(room);
    if (!this.joinings.has(room.roomId)) {
      this.joinings.set(room.roomId, Symbol());
      this.hasNewRoom = true;
      this.poll();
    }
  }

  removeRoomFromPoll({ roomId }: RoomLocation): void {
    this.joinings.delete(roomId);
  }

  getPolledRoomsCount(): number {
    return this.joinings.size;
  }

  /** For good. What is under way is dropped. */
  stop(): void {
    this.timers.forEach(clearInterval);
    this.abortHandle.abort();
  }

  private assertIsHere({ serverUrl }: RoomLocation): void {
    if (serverUrl !== this.serverUrl) {
      throw new Error('All rooms must be for the same serverUrl');
    }
  }

  /** Of a new room we want to know all, as soon as there is a network. */
  private readonly poll = async (): Promise<void> => {
    const isAllDue = this.hasNewRoom && hasNetwork();
    if (isAllDue) {
      this.hasNewRoom = false;
    }
    await this.compactPoll();
    if (isAllDue) {
      await this.previewPerRoomPoll();
      await this.pollForAllMemberCount();
    }
  };

  private readonly compactPoll = this.createPoll(compactFetchEverything, handleCompactPollResult);
  private readonly previewPerRoomPoll = this.createPoll(
    getAllBase64AvatarForRooms,
    handleBase64AvatarUpdate,
  );
  private readonly pollForAllMemberCount = this.createPoll(getAllMemberCount, handleMemberCount);

  /**
   * The poll completes when its results are here, and never fails. Rooms are left out while another poll of the kind asks
   * for them or applies what came: one that is busy does not hold up the others, nor a new one. One that has more to tell is
   * asked for it by itself.
   */
  private createPoll<Result extends { readonly roomId: string }>(
    fetch: (rooms: PolledRooms) => Promise<readonly Result[] | undefined>,
    apply: (serverUrl: string, result: Result) => Promise<boolean>,
  ): () => Promise<void> {
    const { signal } = this.abortHandle;
    const busy = new Set<symbol>();
    const ask = async (group: ReadonlySet<string>) => {
      const { serverUrl } = this;
      const unanswered = new Map(
        [...this.joinings].filter(([roomId, joining]) => group.has(roomId) && !busy.has(joining)),
      );
      if (signal.aborted || unanswered.size === 0) {
        return;
      }
      for (const joining of unanswered.values()) {
        busy.add(joining);
      }
      try {
        const roomIds = new Set(unanswered.keys());
        for (const result of (await fetch({ serverUrl, roomIds, signal })) ?? []) {
          const { roomId } = result;
          const joining = unanswered.get(roomId);
          // The user may have left it meanwhile.
          if (joining && !signal.aborted && this.joinings.get(roomId) === joining) {
            unanswered.delete(roomId);
            applyAndGoOn(result, joining);
          }
        }
      } finally {
        for (const joining of unanswered.values()) {
          busy.delete(joining);
        }
      }
    };
    const applyAndGoOn = async (result: Result, joining: symbol) => {
      const hasMore = await apply(this.serverUrl, result);
      if (hasMore) {
        await sleepFor(PAUSE_MS);
      }
      busy.delete(joining);
      if (hasMore) {
        await ask(new Set([result.roomId])).catch(logFailure);
      }
    };
    return async () => {
      if (signal.aborted || !hasNetwork()) {
        return;
      }
      try {
        const groups = await groupRooms(this.serverUrl, this.joinings.keys());
        await Promise.all(groups.map(ask));
      } catch (error) {
        logFailure(error);
      }
    };
  }
}

const logFailure = (error: unknown) => log.warn('A poll of a social group failed:', error);
