/** One bar for each part of a recording. What was played has another colour. */

interface Props {
  /** From 0 to 1. */
  readonly peaks: readonly number[];
  /** From 0 to 1. */
  readonly progress: number;
}

const BAR_WIDTH = 2;
const STEP = 4;
const HEIGHT = 30;
/** Silence shows as well. */
const MIN_PEAK_HEIGHT = 0.09;

export function WaveformBars({ peaks, progress }: Props) {
  const played = progress * peaks.length;
  return (
    <svg
      viewBox={`0 0 ${peaks.length * STEP} ${HEIGHT}`}
      preserveAspectRatio="none"
      width="100%"
      height={HEIGHT}
      aria-hidden="true"
    >
      {peaks.map((peak, index) => {
        const height = Math.max(peak, MIN_PEAK_HEIGHT) * HEIGHT;
        return (
          <rect
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
            key={index}
            x={index * STEP}
            y={(HEIGHT - height) / 2}
            width={BAR_WIDTH}
            height={height}
            rx={BAR_WIDTH / 2}
            fill={index < played ? 'var(--played)' : 'var(--unplayed)'}
          />
        );
      })}
      {played > 0 && <circle cx={played * STEP} cy={HEIGHT / 2} r={5} fill="#2f8fff" />}
    </svg>
  );
}
