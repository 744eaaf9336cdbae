/** The rooms that the default social-group server offers. */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { log } from '../core/log';

export interface JoinableRoomRecord {
  readonly id: string;
  readonly name: string;
  readonly imageId?: string | null;
  /** What to join the room with. */
  readonly completeUrl: string;
  /** The room's picture; empty when it could not be fetched. */
  readonly base64Data?: string;
}

export interface DefaultRoomState {
  rooms: JoinableRoomRecord[];
  /** The list is being fetched. */
  inProgress: boolean;
}

export const initialDefaultRoomState: DefaultRoomState = { rooms: [], inProgress: false };

const defaultRoomsSlice = createSlice({
  name: 'defaultRooms',
  initialState: initialDefaultRoomState,
  reducers: {
    updateDefaultRooms(state, { payload }: PayloadAction<JoinableRoomRecord[]>) {
      log.info('updating default rooms', payload);
      state.rooms = payload;
    },
    updateDefaultRoomsInProgress(state, { payload }: PayloadAction<boolean>) {
      state.inProgress = payload;
    },
    updateDefaultBase64RoomData(
      state,
      { payload }: PayloadAction<{ roomId: string; base64Data: string }>,
    ) {
      const room = state.rooms.find(({ id }) => id === payload.roomId);
      if (room) {
        room.base64Data = payload.base64Data;
      }
    },
  },
});

export const defaultRoomsReducer = defaultRoomsSlice.reducer;

export const { updateDefaultRooms, updateDefaultRoomsInProgress, updateDefaultBase64RoomData } =
  defaultRoomsSlice.actions;

export const getDefaultRooms = (state: { readonly defaultRooms: DefaultRoomState }) =>
  state.defaultRooms;

/** Anybody can name a room like another one. Its address, which ends in the server's key, is its own. */
export const findDefaultRoom = (
  state: { readonly defaultRooms: DefaultRoomState },
  completeUrl: string | undefined,
) => state.defaultRooms.rooms.find(room => room.completeUrl === completeUrl);
