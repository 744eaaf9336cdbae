/** Asks one server for news of all our rooms there, as long as we have one. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { hasNetwork } from '../../core/page-globals';
import type { RoomLocation } from '../attachments/surroundings';
import {
  compactFetchEverything,
  getAllBase64AvatarForRooms,
  getAllMemberCount,
  type PolledRooms,
} from './compact-poll';
import {
  handleBase64AvatarUpdate,
  handleCompactPollResult,
  handleMemberCount,
} from './poll-results';

const pollForEverythingInterval = 10 * DURATION.SECONDS;
const pollForRoomAvatarInterval = DURATION.DAYS;
const pollForMemberCountInterval = 10 * DURATION.MINUTES;

export class OpenGroupServerPoller {
  readonly serverUrl: string;
  private readonly roomIdsToPoll = new Set<string>();
  private readonly abortHandle = new AbortController();
  private readonly timers: readonly ReturnType<typeof setInterval>[];

  constructor(rooms: readonly RoomLocation[]) {
    const [first] = rooms;
    if (!first) {
      throw new Error('Empty roomInfos list');
    }
    this.serverUrl = first.serverUrl;
    for (const room of rooms) {
      this.assertIsHere(room);
      this.roomIdsToPoll.add(room.roomId);
    }
    this.timers = [
      setInterval(this.compactPoll, pollForEverythingInterval),
      setInterval(this.previewPerRoomPoll, pollForRoomAvatarInterval),
      setInterval(this.pollForAllMemberCount, pollForMemberCountInterval),
    ];
    this.triggerPollAfterAdd();
  }

  addRoomToPoll(room: RoomLocation): void {
    this.assertIsHere(room);
    if (!this.roomIdsToPoll.has(room.roomId)) {
      this.roomIdsToPoll.add(room.roomId);
      this.triggerPollAfterAdd();
    }
  }

  removeRoomFromPoll({ roomId }: RoomLocation): void {
    this.roomIdsToPoll.delete(roomId);
  }

  getPolledRoomsCount(): number {
    return this.roomIdsToPoll.size;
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

  private async triggerPollAfterAdd(): Promise<void> {
    await this.compactPoll();
    await this.previewPerRoomPoll();
    await this.pollForAllMemberCount();
  }

  private readonly compactPoll = this.createPoll(compactFetchEverything, handleCompactPollResult);
  private readonly previewPerRoomPoll = this.createPoll(
    getAllBase64AvatarForRooms,
    handleBase64AvatarUpdate,
  );
  private readonly pollForAllMemberCount = this.createPoll(getAllMemberCount, handleMemberCount);

  /**
   * The poll completes when its results are here, and never fails. Ticks that come meanwhile are left out, and so are
   * rooms as long as their results are being applied: one that is busy does not hold up the others.
   */
  private createPoll<Result extends { readonly roomId: string }>(
    fetch: (rooms: PolledRooms) => Promise<readonly Result[] | undefined>,
    apply: (serverUrl: string, result: Result) => Promise<void>,
  ): () => Promise<void> {
    const { signal } = this.abortHandle;
    const busyRoomIds = new Set<string>();
    let isPolling = false;
    return async () => {
      const { serverUrl } = this;
      const roomIds = new Set([...this.roomIdsToPoll].filter(id => !busyRoomIds.has(id)));
      if (signal.aborted || isPolling || roomIds.size === 0 || !hasNetwork()) {
        return;
      }
      isPolling = true;
      try {
        for (const result of (await fetch({ serverUrl, roomIds, signal })) ?? []) {
          const { roomId } = result;
          // The user may have left it meanwhile.
          if (!signal.aborted && this.roomIdsToPoll.has(roomId) && !busyRoomIds.has(roomId)) {
            busyRoomIds.add(roomId);
            apply(serverUrl, result).finally(() => busyRoomIds.delete(roomId));
          }
        }
      } catch (error) {
        log.warn('A poll of a social group failed:', error);
      } finally {
        isPolling = false;
      }
    };
  }
}
