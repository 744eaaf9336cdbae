/** Small WebM files, which are elements within elements. */

/** With a length of one byte; 127 stands for an unknown one. */
export const element = (
  name: readonly number[],
  content: Iterable<number>,
  length = [...content].length,
): number[] => [...name, 0x80 | length, ...content];

export const block = (track: number, packet: Iterable<number>, flags = 0x80): number[] =>
  element([0xa3], [0x80 | track, 0, 0, flags, ...packet]);

export const makeWebm = (tracks: readonly number[][], ...blocks: number[][]) =>
  Uint8Array.of(
    ...element([0x1a, 0x45, 0xdf, 0xa3], []),
    ...element([0x18, 0x53, 0x80, 0x67], [], 127),
    ...element(
      [0x16, 0x54, 0xae, 0x6b],
      tracks.flatMap(track => element([0xae], track)),
    ),
    ...element([0x1f, 0x43, 0xb6, 0x75], [], 127),
    ...blocks.flat(),
  );
