/** The shape of a recording: how loud each part of it is. */

/** Keeps silence from being divided by nothing. */
const ALMOST_NOTHING = 1e-23;

export function createMeter(duration: number, barCount: number) {
  const squares = new Float64Array(barCount);
  const counts = new Float64Array(barCount);
  return {
    /** What one channel sounds like from `start` on, in seconds. */
    add(samples: Float32Array, start: number, rate: number): void {
      const bars = barCount / duration;
      for (let index = 0; index < samples.length; index += 1) {
        const place = Math.floor((start + index / rate) * bars);
        const bar = Math.min(barCount - 1, Math.max(0, place));
        const sample = samples[index] as number;
        (squares[bar] as number) += sample * sample;
        (counts[bar] as number) += 1;
      }
    },
    /** Of each bar the root mean square over all channels; the loudest bar is 1. */
    read(): number[] {
      const levels = Array.from(squares, (sum, bar) => Math.sqrt(sum / (counts[bar] || 1)));
      const loudest = Math.max(ALMOST_NOTHING, ...levels);
      return levels.map(level => level / loudest);
    },
  };
}
