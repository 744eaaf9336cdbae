/** What a window asks the desktop to show. */
export interface NotificationContent {
  readonly title: string;
  readonly body: string;
  readonly picture?: NotificationPicture;
  readonly isSilent: boolean;
}

export interface NotificationPicture {
  readonly width: number;
  readonly height: number;
  /** Four bytes a pixel: red, green, blue and opacity. */
  readonly pixels: Uint8Array;
}
