/** Turns sound into MP3 while it comes, so that the end of a long recording is as quick as that of a short one. */
import { Mp3Encoder } from '@breezystack/lamejs';

const KILOBITS_PER_SECOND = 128;

export interface Mp3 {
  readonly parts: readonly Uint8Array[];
  /** Seconds. */
  readonly duration: number;
}

/** What we read of a piece of sound. */
export type SoundPiece = Pick<
  AudioData,
  'numberOfFrames' | 'sampleRate' | 'timestamp' | 'copyTo' | 'close'
>;

/**
 * Takes the first channel: a voice has no sides. `onBegin` is called when the first piece comes. The first one for which
 * `isAfterEnd` holds is no part of the recording any more.
 */
export async function encodeMp3(
  sound: AsyncIterable<SoundPiece>,
  onBegin: () => void,
  isAfterEnd: (piece: SoundPiece) => boolean,
): Promise<Mp3> {
  // The encoder's own bytes have signs.
  const parts: Uint8Array[] = [];
  let encoder: Mp3Encoder | undefined;
  let duration = 0;
  for await (const piece of sound) {
    if (isAfterEnd(piece)) {
      piece.close();
      break;
    }
    if (!encoder) {
      onBegin();
      encoder = new Mp3Encoder(1, piece.sampleRate, KILOBITS_PER_SECOND);
    }
    parts.push(Uint8Array.from(encoder.encodeBuffer(readSamples(piece))));
    duration += piece.numberOfFrames / piece.sampleRate;
    piece.close();
  }
  if (encoder) {
    parts.push(Uint8Array.from(encoder.flush()));
  }
  return { parts, duration };
}

/** On a busy machine sound waits for seconds before it is encoded. So the end counts by when a piece was heard. */
export function createEnd() {
  let endedAt = Number.POSITIVE_INFINITY;
  /** Between our clock and that of the sound. The piece that waited least tells it best. */
  let difference = Number.POSITIVE_INFINITY;
  return {
    setTo(time: number): void {
      endedAt = time;
    },
    isBefore({ timestamp }: Pick<SoundPiece, 'timestamp'>): boolean {
      const heardAt = timestamp / 1000;
      difference = Math.min(difference, Date.now() - heardAt);
      return heardAt + difference >= endedAt;
    },
  };
}

const LOUDEST = 0x7fff;

function readSamples(piece: SoundPiece): Int16Array {
  const samples = new Float32Array(piece.numberOfFrames);
  piece.copyTo(samples, { planeIndex: 0, format: 'f32-planar' });
  return Int16Array.from(samples, sample => Math.max(-1, Math.min(1, sample)) * LOUDEST);
}
