/** What stands on the virtual display. The picture of a page shows nothing that the browser lays above or over it. */
import { readFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { PNG } from 'pngjs';
import type { Page } from 'puppeteer-core';

/** The window manager draws one around each window. */
const FRAME_WIDTH = 25;

interface Picture {
  readonly width: number;
  readonly height: number;
  /** Blue, green, red and one more byte for each pixel. */
  readonly data: Buffer;
}

/**
 * How many pixels of the screen are neither the page in the place of its window nor an empty desktop. A caret or dots that
 * move make a hundred or two, anything of the browser many thousands.
 */
export async function countForeignPixels(page: Page): Promise<number> {
  const [left, top] = await page.evaluate(() => [screenX, screenY] as const);
  const { width, height, data } = PNG.sync.read(Buffer.from(await page.screenshot()));
  const screen = await takePicture();
  let count = 0;
  for (let y = -top; y < screen.height - top; y += 1) {
    for (let x = -left; x < screen.width - left; x += 1) {
      const isNear = (distance: number) =>
        x >= -distance && y >= -distance && x < width + distance && y < height + distance;
      const seen = screen.data.readUInt32LE(((y + top) * screen.width + x + left) * 4) & 0xffffff;
      if (isNear(0)) {
        const shown = data.readUInt32BE((y * width + x) * 4) >>> 8;
        count += seen === shown ? 0 : 1;
      } else if (!isNear(FRAME_WIDTH)) {
        count += seen === 0 ? 0 : 1;
      }
    }
  }
  return count;
}

/** Their places on the keyboard of the virtual display, whatever is written on them. */
const KEYS = {
  ...{ Control: 37, Shift: 50, Alt: 64, Escape: 9, Tab: 23, ArrowLeft: 113 },
  ...{
    a: 38,
    d: 40,
    f: 41,
    g: 42,
    h: 43,
    j: 44,
    l: 46,
    n: 57,
    o: 32,
    p: 33,
    r: 27,
    s: 39,
    t: 28,
    u: 30,
    w: 25,
  },
  ...{ '0': 19, '-': 20, '=': 21, F1: 67, F3: 69, F5: 71, F6: 72, F7: 73, F12: 96 },
} as const;

export type Key = keyof typeof KEYS;

/** As if by hand: the browser takes what the page leaves. Those that a test sends to a page never come to the browser. */
export async function pressKeys(combinations: readonly (readonly Key[])[]): Promise<void> {
  const { ask, end } = await callDisplay();
  const QUERY_EXTENSION = 98;
  const name = 'XTEST';
  const question = Buffer.alloc(16);
  question.set([QUERY_EXTENSION, 0, 4, 0, name.length]);
  question.write(name, 8);
  const opcode = (await ask(question)).readUInt8(9);
  const turn = (key: Key, isDown: boolean) => {
    const FAKE_INPUT = 2;
    const request = Buffer.alloc(36);
    request.set([opcode, FAKE_INPUT, 9, 0, isDown ? 2 : 3, KEYS[key]]);
    return request;
  };
  for (const keys of combinations) {
    const down = keys.map(key => turn(key, true));
    const up = keys.map(key => turn(key, false)).reverse();
    // The display answers a question only after it has done what came before.
    await ask(Buffer.concat([...down, ...up, question]));
  }
  end();
}

async function takePicture(): Promise<Picture> {
  const { root, width, height, ask, end } = await callDisplay();
  const GET_IMAGE = 73;
  const request = Buffer.alloc(20);
  request.set([GET_IMAGE, 2, 5, 0]);
  request.writeUInt32LE(root, 4);
  request.writeUInt16LE(width, 12);
  request.writeUInt16LE(height, 14);
  request.writeUInt32LE(0xffffffff, 16);
  const answer = await ask(request);
  end();
  return { width, height, data: answer.subarray(32) };
}

const REPLY = 1;

/** Speaks with the display in its own words, those of X11. */
async function callDisplay() {
  const socket = connect(`/tmp/.X11-unix/X${process.env.DISPLAY?.slice(1)}`);
  const pieces = socket[Symbol.asyncIterator]();
  let received = Buffer.alloc(0);
  const read = async (length: number) => {
    while (received.length < length) {
      const { value, done } = await pieces.next();
      if (done) {
        throw new Error('The display hung up');
      }
      received = Buffer.concat([received, value]);
    }
    const answer = received.subarray(0, length);
    received = received.subarray(length);
    return answer;
  };

  const key = (await readFile(process.env.XAUTHORITY ?? '')).subarray(-16);
  const name = Buffer.from('MIT-MAGIC-COOKIE-1\0\0');
  const greeting = Buffer.alloc(12);
  greeting.write('l');
  greeting.writeUInt16LE(11, 2);
  greeting.writeUInt16LE(18, 6);
  greeting.writeUInt16LE(key.length, 8);
  socket.write(Buffer.concat([greeting, name, key]));
  const head = await read(8);
  const display = await read(head.readUInt16LE(6) * 4);
  // The screen follows the maker's name and eight bytes for each format.
  const start = 32 + Math.ceil(display.readUInt16LE(16) / 4) * 4 + display.readUInt8(21) * 8;
  return {
    root: display.readUInt32LE(start),
    width: display.readUInt16LE(start + 20),
    height: display.readUInt16LE(start + 22),
    async ask(request: Buffer): Promise<Buffer> {
      socket.write(request);
      let answer = await read(32);
      // It also tells everybody when its keyboard changes.
      while (answer[0] !== REPLY) {
        answer = await read(32);
      }
      return Buffer.concat([answer, await read(answer.readUInt32LE(4) * 4)]);
    },
    end: () => socket.destroy(),
  };
}
