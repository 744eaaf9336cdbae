/** Tells a contact that we type: at once, again while we go on, and once more when we pause. */
import { DURATION } from '../../core/constants';

const REFRESH_MS = 10 * DURATION.SECONDS;
const PAUSE_MS = 10 * DURATION.SECONDS;

export class OwnTyping {
  private refreshTimer: ReturnType<typeof setTimeout> | undefined;
  private pauseTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly send: (isTyping: boolean) => void) {}

  /** The user changed the text. */
  bump(): void {
    if (!this.refreshTimer) {
      this.tell();
    }
    clearTimeout(this.pauseTimer);
    this.pauseTimer = setTimeout(() => {
      this.clear();
      this.send(false);
    }, PAUSE_MS);
  }

  /** The message was sent, which says enough. */
  clear(): void {
    clearTimeout(this.refreshTimer);
    clearTimeout(this.pauseTimer);
    this.refreshTimer = undefined;
    this.pauseTimer = undefined;
  }

  private tell(): void {
    this.refreshTimer = setTimeout(() => this.tell(), REFRESH_MS);
    this.send(true);
  }
}
