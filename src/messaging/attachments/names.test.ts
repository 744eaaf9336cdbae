import { expect, test } from 'vitest';
import { getExtensionForDisplay, getSuggestedFilename, replaceUnicodeV2 } from './names';

const MIDNIGHT = new Date(1970, 0, 2).getTime();
const ODT = 'application/vnd.oasis.opendocument.spreadsheet';

test.each([
  ['funny-cat.mov', 'image/gif', MIDNIGHT, 'funny-cat.mov'],
  ['a.b', 'application/pdf', undefined, 'mivra-attachment.b'],
  ['mivra-audio-message', 'audio/mp3', MIDNIGHT, 'mivra-audio-message.mp3'],
  ['Makefile', 'text/plain', undefined, 'Makefile'],
  [null, 'image/png', undefined, 'mivra-attachment.png'],
  ['', 'video/quicktime', MIDNIGHT, 'mivra-attachment-1970-01-02-000000.mov'],
  ['abc', 'text/plain', undefined, 'mivra-attachment'],
  [undefined, undefined, undefined, 'mivra-attachment'],
  [null, 'image/\u202Egpj.exe', undefined, 'mivra-attachment.\uFFFDgpj.exe'],
])('%j of type %s is saved as %s %s', (fileName, contentType, time, name) =>
  expect(getSuggestedFilename({ fileName, contentType }, time)).toBe(name),
);

test('nameless files of one message are told apart', () => {
  const film = { contentType: 'video/quicktime' };
  const name = 'mivra-attachment-1970-01-02-000000';
  expect(getSuggestedFilename(film, MIDNIGHT, 3)).toBe(`${name}_003.mov`);
  expect(getSuggestedFilename(film, MIDNIGHT, 1234)).toBe(`${name}_1234.mov`);
  expect(getSuggestedFilename(film, MIDNIGHT, 0)).toBe(`${name}.mov`);
});

test.each([
  ['report.tar.gz', 'application/gzip', 'gz'],
  ['report.', 'application/pdf', 'pdf'],
  [null, ODT, 'vnd.oasis.opendocument.spreadsheet'],
  [null, undefined, undefined],
])('the picture of %j of type %s says %s', (fileName, contentType, extension) =>
  expect(getExtensionForDisplay({ fileName, contentType })).toBe(extension),
);

test('no mark turns a name around', () => {
  expect(replaceUnicodeV2('photo\u202Egpj.exe')).toBe('photo\uFFFDgpj.exe');
});
