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

/** Asks the display in its own words, those of X11. The pointer is not in the picture. */
async function takePicture(): Promise<Picture> {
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
  const root = 32 + Math.ceil(display.readUInt16LE(16) / 4) * 4 + display.readUInt8(21) * 8;
  const [width, height] = [display.readUInt16LE(root + 20), display.readUInt16LE(root + 22)];

  const GET_IMAGE = 73;
  const request = Buffer.alloc(20);
  request.set([GET_IMAGE, 2, 5, 0]);
  display.copy(request, 4, root, root + 4);
  request.writeUInt16LE(width, 12);
  request.writeUInt16LE(height, 14);
  request.writeUInt32LE(0xffffffff, 16);
  socket.write(request);
  const answer = await read(32);
  const data = await read(answer.readUInt32LE(4) * 4);
  socket.destroy();
  return { width, height, data };
}
