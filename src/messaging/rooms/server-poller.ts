/** Asks one server for news of all our rooms there, as long as we have one. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { pageGlobals } from '../../core/page-globals';
import type { RoomLocation } from '../attachments/surroundings';
import {
  compactFetchEverything,
  getAllBase64AvatarForRooms,
  getAllMemberCount,
  type PolledRooms,
} from './compact-poll';
import {
  handleAllMemberCount,
  handleBase64AvatarUpdate,
  handleCompactPollResults,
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

  private readonly compactPoll = this.createPoll(
    'compact',
    compactFetchEverything,
    handleCompactPollResults,
  );
  private readonly previewPerRoomPoll = this.createPoll(
    'preview',
    getAllBase64AvatarForRooms,
    handleBase64AvatarUpdate,
  );
  private readonly pollForAllMemberCount = this.createPoll(
    'memberCount',
    getAllMemberCount,
    handleAllMemberCount,
  );

  /** The poll never fails, and never runs twice at a time: a tick that comes meanwhile is left out. */
  private createPoll<Result extends { readonly roomId: string }>(
    kind: string,
    fetch: (rooms: PolledRooms) => Promise<readonly Result[] | undefined>,
    handle: (serverUrl: string, results: readonly Result[]) => Promise<void>,
  ): () => Promise<void> {
    const { signal } = this.abortHandle;
    let isRunning = false;
    return async () => {
      const { serverUrl, roomIdsToPoll: roomIds } = this;
      const isOnline = pageGlobals.getGlobalOnlineStatus?.() !== false;
      if (signal.aborted || isRunning || roomIds.size === 0 || !isOnline) {
        return;
      }
      isRunning = true;
      try {
        const results = await fetch({ serverUrl, roomIds, signal });
        signal.throwIfAborted();
        if (!results) {
          throw new Error('no results');
        }
        // The user may have left some of them meanwhile.
        await handle(
          serverUrl,
          results.filter(({ roomId }) => roomIds.has(roomId)),
        );
      } catch (error) {
        log.warn(`Got error while ${kind} fetch:`, error);
      } finally {
        isRunning = false;
      }
    };
  }
}
