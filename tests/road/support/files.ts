/** Makes files in the page, and sends and reads them without the screens. */
import { BufferTarget, CanvasSource, Mp4OutputFormat, Output } from 'mediabunny';
import { concatUInt8Array } from '../../../src/core/concat-bytes';
import { crc32 } from '../../../src/core/crc32';
import { fromUInt8ArrayToBase64 } from '../../../src/core/encoding';
import { sha256 } from '../../../src/core/sha256';
import { storeAvatar } from '../../../src/messaging/attachments/avatars';
import { sniffImageType } from '../../../src/messaging/attachments/image-type';
import { readAttachmentData } from '../../../src/messaging/attachments/local-files';
import { processNewAttachment } from '../../../src/messaging/attachments/new-attachment';
import { getFileAndStoreLocally } from '../../../src/messaging/attachments/outgoing-files';
import { computePeaks } from '../../../src/messaging/attachments/waveforms';
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { getLastMessagesByConversation } from '../../../src/messaging/conversations/load-messages';
import { setRoomPicture } from '../../../src/messaging/rooms/room-picture';
import { makeWav } from '../../support/wav';

export const makers = {
  async photo(): Promise<Blob> {
    const canvas = new OffscreenCanvas(4000, 3000);
    const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    drawScene(context, 0);
    // Grain, without which it would be no more work than a drawing.
    const grain = new OffscreenCanvas(128, 128);
    const pixels = new ImageData(128, 128);
    crypto.getRandomValues(pixels.data);
    grain.getContext('2d')?.putImageData(pixels, 0, 0);
    context.fillStyle = context.createPattern(grain, 'repeat') as CanvasPattern;
    context.globalAlpha = 0.2;
    context.fillRect(0, 0, canvas.width, canvas.height);
    return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
  },
  /** One red pixel. */
  async gif(): Promise<Blob> {
    const bytes = Uint8Array.fromBase64?.('R0lGODlhAQABAIAAAP8AAAAAACwAAAAAAQABAAACAkQBADs=');
    return new Blob([bytes as BlobPart], { type: 'image/gif' });
  },
  video: () => makeVideo(320, 240),
  /** A tone that grows, then falls, for two seconds. */
  async sound(): Promise<Blob> {
    const rate = 8000;
    const samples = Int16Array.from(
      { length: 2 * rate },
      (_, at) => 30_000 * Math.sin(at / 3) * Math.sin((at / rate / 2) * Math.PI),
    );
    return makeWav(samples, rate);
  },
  async pdf(): Promise<Blob> {
    return new Blob(['%PDF-1.4\n%%EOF'], { type: 'application/pdf' });
  },
  async empty(): Promise<Blob> {
    return new Blob([], { type: 'text/plain' });
  },
  /** Of the largest size that may be sent, and as hard to compress as any. */
  async archive(): Promise<Blob> {
    const content = new Uint8Array(5_999_999);
    for (let start = 0; start < content.length; start += 65_536) {
      crypto.getRandomValues(content.subarray(start, start + 65_536));
    }
    return new Blob([content], { type: 'application/zip' });
  },
};

export type FileKind = keyof typeof makers;

async function makeVideo(width: number, height: number): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' });
  const chunk = new Promise<Blob>(resolve => {
    recorder.ondataavailable = ({ data }) => resolve(data);
  });
  recorder.start();
  for (let frame = 0; frame < 10; frame += 1) {
    drawScene(canvas.getContext('2d'), frame);
    await new Promise(resolve => setTimeout(resolve, 30));
  }
  recorder.stop();
  return new Blob([await chunk], { type: 'video/webm' });
}

function drawScene(
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null,
  step: number,
): void {
  if (!context) {
    return;
  }
  const { width, height } = context.canvas;
  for (let x = 0; x < 40; x += 1) {
    for (let y = 0; y < 30; y += 1) {
      context.fillStyle = `hsl(${(x * 9 + step * 20) % 360} 70% ${20 + y * 2}%)`;
      context.fillRect((x * width) / 40, (y * height) / 30, width / 40, height / 30);
    }
  }
}

/** In one message. */
export async function send(contactId: string, kinds: readonly FileKind[]): Promise<void> {
  const contact = await getConversationController().getOrCreateAndWait(contactId, 'private');
  const attachments = await Promise.all(
    kinds.map(async kind => {
      const blob = await makers[kind]();
      return getFileAndStoreLocally({
        file: new File([blob], `${kind}.${blob.type.split('/')[1]}`),
        fileName: `${kind}.${blob.type.split('/')[1]}`,
        contentType: blob.type,
        isVoiceMessage: false,
      });
    }),
  );
  await contact.sendMessage({ body: '', attachments });
}

/** The files of the last message, with the digest of their content. */
export async function readLast(contactId: string) {
  const [message] = await getLastMessagesByConversation(contactId, 1);
  return Promise.all(
    (message?.get('attachments') ?? []).map(async file => ({
      name: file.fileName,
      width: file.width,
      height: file.height,
      hasThumbnail: Boolean(file.thumbnail?.path),
      pending: Boolean(file.pending),
      error: Boolean(file.error),
      digest: file.path && sha256(await readAttachmentData(file.path)),
    })),
  );
}

/** The preview of the last message, with the digest of its picture. */
export async function readPreview(contactId: string) {
  const [message] = await getLastMessagesByConversation(contactId, 1);
  const { url, title, image } = message?.get('preview')?.[0] ?? {};
  return { url, title, picture: image?.path && sha256(await readAttachmentData(image.path)) };
}

export async function readSharedNames(contactId: string): Promise<string | undefined> {
  const messages = await getLastMessagesByConversation(contactId, 10);
  return messages.find(message => message.get('sharedContact'))?.get('sharedContact')?.name;
}

export async function trust(contactId: string): Promise<void> {
  const contact = await getConversationController().getOrCreateAndWait(contactId, 'private');
  contact.set({ isTrustedForAttachmentDownload: true });
  await contact.commit();
}

/** How loud the beginning, the middle and the end of the sound are. */
export async function drawSound(): Promise<readonly number[]> {
  const url = URL.createObjectURL(await makers.sound());
  return (await computePeaks(url, 3, 'sound')).peaks;
}

/** How long sounds last: an hour and a half of silence, one that claims days, and one in a rare kind of file. */
export async function measureOddSounds() {
  const frame = Uint8Array.from({ length: 72 }, (_, index) => [0xff, 0xe3, 0x18, 0][index] ?? 0);
  const silence = new Blob(Array(75_000).fill(frame));
  const braggart = new Uint8Array(await (await makers.sound()).arrayBuffer());
  braggart.fill(0xff, 40, 44);
  // Six seconds of the silence, which is an MP3, within a WAV that says so.
  const rarity = await silence.slice(0, 6000).arrayBuffer();
  const packed = new Uint8Array(await makeWav(new Int16Array(rarity), 500).arrayBuffer());
  packed[20] = 0x55;
  const sounds = [silence, new Blob([braggart]), new Blob([packed])];
  return Promise.all(
    sounds.map(async (sound, index) => {
      const { duration } = await computePeaks(URL.createObjectURL(sound), 1, `odd ${index}`);
      return Math.round(duration);
    }),
  );
}

/** By how many seconds we are wrong about the length of a sound that a browser recorded. The file does not tell. */
export async function mismeasureRecording(): Promise<number> {
  const context = new AudioContext();
  const tone = context.createOscillator();
  const destination = context.createMediaStreamDestination();
  tone.connect(destination);
  tone.start();
  const recorder = new MediaRecorder(destination.stream, { mimeType: 'audio/webm' });
  const recording = new Promise<Blob>(resolve => {
    recorder.ondataavailable = ({ data }) => resolve(data);
  });
  const start = performance.now();
  recorder.start();
  await new Promise(resolve => setTimeout(resolve, 1000));
  recorder.stop();
  const seconds = (performance.now() - start) / 1000;
  const url = URL.createObjectURL(await recording);
  return (await computePeaks(url, 1, 'recording')).duration - seconds;
}

/** Black, with a few kilobytes for a hundred million pixels. */
async function makeGiantPng(): Promise<Uint8Array> {
  const side = 10_000;
  const rows = new Blob([new Uint8Array(side * (1 + side / 8))]);
  const packed = await new Response(
    rows.stream().pipeThrough(new CompressionStream('deflate')),
  ).arrayBuffer();
  const toBytes = (...numbers: number[]) =>
    new Uint8Array(numbers.flatMap(it => [it >>> 24, it >>> 16, it >>> 8, it]));
  const chunk = (name: string, data: Uint8Array) => {
    const named = concatUInt8Array(new TextEncoder().encode(name), data);
    return concatUInt8Array(toBytes(data.length), named, toBytes(crc32(named)));
  };
  return concatUInt8Array(
    toBytes(0x89504e47, 0x0d0a1a0a),
    chunk('IHDR', concatUInt8Array(toBytes(side, side), Uint8Array.of(1, 0, 0, 0, 0))),
    chunk('IDAT', new Uint8Array(packed)),
    chunk('IEND', new Uint8Array()),
  );
}

/** What becomes of it as a file, an avatar and the picture of a room. Its sender says that it is small. */
export async function receiveGiant() {
  const data = await makeGiantPng();
  const { width, thumbnail } = await processNewAttachment({
    data,
    contentType: 'image/png',
    width: 100,
    height: 100,
  });
  const room = await getConversationController().getOrCreateAndWait(
    'publicChat:main@http://rooms.test',
    'group',
  );
  const refusals = await Promise.allSettled([
    storeAvatar(data),
    setRoomPicture(room, fromUInt8ArrayToBase64(data)),
  ]);
  return {
    size: data.length,
    width,
    thumbnail,
    refusals: refusals.map(it => it.status === 'rejected' && it.reason.message),
  };
}

/** What is kept of large pictures that move: of a GIF as an avatar, and of a film. */
export async function receiveLargeMovingPictures() {
  const gif = new Uint8Array(await (await makers.gif()).arrayBuffer());
  // 2000 each way, of which its one red pixel is a part.
  gif.set([0xd0, 7, 0xd0, 7], 6);
  const film = await makeVideo(320, 300);
  const data = new Uint8Array(await film.arrayBuffer());
  for (const side of [Uint8Array.of(0xb0, 0x82, 1, 0x40), Uint8Array.of(0xba, 0x82, 1, 0x2c)]) {
    const at = data.findIndex((_, index) =>
      side.every((byte, offset) => data[index + offset] === byte),
    );
    // 16,000 in place of 320 and 300.
    data.set([0x3e, 0x80], at + 2);
  }
  return {
    avatar: sniffImageType(await readAttachmentData(await storeAvatar(gif))),
    screenshot: (await processNewAttachment({ data, contentType: film.type })).screenshot,
  };
}

/** Whether each has a picture: an MP4 whose title names tables, and one that claims a billion keyframes. */
export async function receiveFilms(): Promise<readonly boolean[]> {
  const film = await makeMp4();
  const bomb = film.slice();
  const table = new TextDecoder('latin1').decode(bomb).indexOf('stss');
  // Behind the name and the version.
  new DataView(bomb.buffer).setUint32(table + 8, 2 ** 30);
  const files: boolean[] = [];
  for (const data of [film, bomb, film]) {
    const { thumbnail } = await processNewAttachment({ data, contentType: 'video/mp4' });
    files.push(Boolean(thumbnail?.path));
  }
  return files;
}

async function makeMp4(): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(320, 240);
  const pictures = new CanvasSource(canvas, { codec: 'vp9', bitrate: 100_000 });
  const target = new BufferTarget();
  const film = new Output({ format: new Mp4OutputFormat(), target });
  film.addVideoTrack(pictures);
  film.setMetadataTags({ title: 'Lamp post, postcode and trunk' });
  await film.start();
  for (let frame = 0; frame < 5; frame += 1) {
    drawScene(canvas.getContext('2d'), frame);
    await pictures.add(frame / 25, 1 / 25);
  }
  await film.finalize();
  return new Uint8Array(target.buffer as ArrayBuffer);
}
