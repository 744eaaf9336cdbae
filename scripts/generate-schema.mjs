/**
 * Writes the messages of `protos/` as TypeScript: for each a type, and the functions with which protobufjs encodes and
 * decodes it. They are made ahead, because a page may not run code that it made itself.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import protobuf from 'protobufjs';
import { root } from './setup.mjs';

const PROTOS = ['OstrelService', 'SubProtocol'].map(name =>
  path.join(root, 'protos', `${name}.proto`),
);
const OUTPUT = path.join(root, 'src/core/generated/ostrel-service.ts');

const HEAD = `// @ts-nocheck The functions' bodies have no types.
/** Generated from \`protos/\` by \`scripts/generate-schema.mjs\`. */
import protobuf from '../protobuf';

const { Reader, Writer, util } = protobuf;
`;

const SCALARS = {
  bool: 'boolean',
  bytes: 'Uint8Array',
  fixed64: 'string',
  string: 'string',
  uint32: 'number',
  uint64: 'number',
};

export async function generateSchema() {
  const schema = new protobuf.Root().loadSync(PROTOS, { alternateCommentMode: true }).resolveAll();
  const messages = schema.lookup('ostrelservice').nestedArray.map(writeMessage);
  const text = `${HEAD}\nexport namespace OstrelService {\n${messages.join('\n')}}\n`;
  // A new time of the file would make a new build.
  if (text !== (await readFile(OUTPUT, 'utf8').catch(() => undefined))) {
    await mkdir(path.dirname(OUTPUT), { recursive: true });
    await writeFile(OUTPUT, text);
  }
}

function writeMessage(type) {
  const nested = kind => type.nestedArray.filter(it => it instanceof kind);
  const lists = type.fieldsArray.filter(field => field.repeated).map(({ name }) => `${name}:[]`);
  const encode = writeFunction(type, protobuf.encoder(type));
  const decode = writeFunction(type, protobuf.decoder(type)).replace('new C', `{${lists}}`);
  return `${writeComment(type)}export interface ${type.name} {
${writeFields(type, '')}}
export namespace ${type.name} {
${nested(protobuf.Enum).map(writeEnum).join('')}/** What a message is made from: its lists may be left out. */
export interface Properties {
${writeFields(type, '.Properties')}}
export function encode(message: Properties): { finish(): Uint8Array };
export function encode${encode}
export function decode(bytes: Uint8Array): ${type.name};
export function decode${decode}
${nested(protobuf.Type).map(writeMessage).join('')}}
`;
}

/** In protobufjs's code the type of a field stands as its place in a list. */
function writeFunction(type, code) {
  return String(code)
    .replace(/^function /, '')
    .replace(/types\[(\d+)\](?:\.valuesById)?/g, (_, index) =>
      nameOf(type.fieldsArray[index].resolvedType),
    );
}

/** The suffix tells which form the messages inside have. */
function writeFields(type, suffix) {
  return type.fieldsArray
    .map(field => {
      const { name, resolvedType, repeated, required } = field;
      const value = resolvedType ? nameOf(resolvedType) : SCALARS[field.type];
      const form = resolvedType instanceof protobuf.Type ? suffix : '';
      const mark = required || (repeated && !suffix) ? '' : '?';
      return `  ${writeComment(field)}${name}${mark}: ${value}${form}${repeated ? '[]' : ''};\n`;
    })
    .join('');
}

function writeEnum({ name, values }) {
  const members = Object.entries(values).map(([member, value]) => `${member} = ${value}`);
  return `export enum ${name} { ${members.join(', ')} }\n`;
}

const writeComment = ({ comment }) => (comment ? `/** ${comment.replaceAll('\n', ' ')} */ ` : '');

const nameOf = type => type.fullName.replace(/^\.ostrelservice/, 'OstrelService');

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await generateSchema();
}
