/** What the store and its hooks call above their room. */
import { createHook } from '../core/hook';

export interface StateSurroundings {
  /** Lower-case ids. */
  readonly blocked: {
    getBlockedNumbers(): string[];
    getBlockedGroups(): string[];
  };
  readonly media: {
    /** Gives nothing for a file that is not decrypted yet. */
    getAlreadyDecryptedMediaUrl(url: string): string | null;
    getDecryptedMediaUrl(url: string, contentType: string, isAvatar: boolean): Promise<string>;
    computePeaks(url: string, barCount: number, cacheKey: string): Promise<Waveform>;
  };
}

export interface Waveform {
  /** One level a bar; the loudest is 1. */
  readonly peaks: number[];
  /** Seconds. */
  readonly duration: number;
}

export const stateSurroundings = createHook<StateSurroundings>('what the store calls above');
