/** Lets a text turn into another one through random hex digits, every character in a time of its own. */

const DIGITS = '0123456789abcdef';
/** In frames: the longest wait before a character starts, and the longest time that it flickers. */
const SPREAD = 40;
const FLICKER_RATE = 0.28;

const randomFrames = () => Math.floor(Math.random() * SPREAD);
const randomDigit = () => DIGITS[Math.floor(Math.random() * DIGITS.length)] as string;

/** Shows the text frame by frame. Answers a function that stops it. */
export function scramble(from: string, to: string, show: (text: string) => void): () => void {
  const characters = Array.from({ length: Math.max(from.length, to.length) }, (_, index) => {
    const start = randomFrames();
    const end = start + randomFrames();
    return { from: from[index] ?? '', to: to[index] ?? '', start, end, current: randomDigit() };
  });
  let request: number;
  const update = (frame: number) => {
    const shown = characters.map(character => {
      if (frame >= character.end) {
        return character.to;
      }
      if (Math.random() < FLICKER_RATE) {
        character.current = randomDigit();
      }
      return frame >= character.start ? character.current : character.from;
    });
    show(shown.join(''));
    if (characters.some(({ end }) => frame < end)) {
      request = requestAnimationFrame(() => update(frame + 1));
    }
  };
  update(0);
  return () => cancelAnimationFrame(request);
}
