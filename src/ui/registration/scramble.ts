/** Lets a text settle out of random hex digits, every character in a time of its own. */

const DIGITS = '0123456789abcdef';
/** In frames: the longest wait before a character starts, and the longest time that it flickers. */
const SPREAD = 40;
const FLICKER_RATE = 0.28;

const randomFrames = () => Math.floor(Math.random() * SPREAD);
const randomDigit = () => DIGITS[Math.floor(Math.random() * DIGITS.length)] as string;

/** Shows the text frame by frame. Answers a function that stops it. */
export function scramble(text: string, show: (text: string) => void): () => void {
  const characters = [...text].map(final => {
    const start = randomFrames();
    return { final, start, end: start + randomFrames(), current: randomDigit() };
  });
  let request: number;
  const update = (frame: number) => {
    const shown = characters.map(character => {
      if (frame >= character.end) {
        return character.final;
      }
      if (Math.random() < FLICKER_RATE) {
        character.current = randomDigit();
      }
      return frame >= character.start ? character.current : '';
    });
    show(shown.join(''));
    if (characters.some(({ end }) => frame < end)) {
      request = requestAnimationFrame(() => update(frame + 1));
    }
  };
  update(0);
  return () => cancelAnimationFrame(request);
}
