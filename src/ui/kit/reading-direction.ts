/** For what styles can't turn round in languages that run from right to left. */

export const isMirrored = () => document.dir === 'rtl';

/** The way in which an arrow key leads along a row: 1 goes forth, -1 back. Other keys lead nowhere. */
export function findStep(key: string): -1 | 0 | 1 {
  const [back, forth] = isMirrored() ? ['ArrowRight', 'ArrowLeft'] : ['ArrowLeft', 'ArrowRight'];
  return key === forth ? 1 : key === back ? -1 : 0;
}
