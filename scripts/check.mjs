/** `npm run check`: types, style, the arrows between the rooms, and the texts of every language. */
import { spawn } from 'node:child_process';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { checkRooms } from './check-rooms.mjs';
import { checkTexts } from './check-texts.mjs';
import { generateSchema } from './generate-schema.mjs';
import { root } from './setup.mjs';

/** Answers how many of the checks passed and failed. */
export async function check() {
  // The types of the messages are generated.
  await generateSchema();
  const results = await Promise.all([
    run('types', 'typescript/bin/tsc', []),
    run('style', '@biomejs/biome/bin/biome', ['check']),
    report('rooms', checkRooms(root)),
    report('texts', checkTexts(root)),
  ]);
  for (const { name, failed, output } of results) {
    console.log(`${failed ? 'FAILED' : 'ok'}: ${name}${failed ? `\n${output}` : ''}`);
  }
  const failed = results.filter(result => result.failed).length;
  return { passed: results.length - failed, failed };
}

async function report(name, check) {
  const wrong = await check;
  return { name, failed: wrong.length > 0, output: wrong.join('\n') };
}

/** Runs a package's program; npm's links to them are scripts of a shell on Windows. */
async function run(name, program, args) {
  const file = path.join(root, 'node_modules', program);
  const child = spawn(process.execPath, [file, ...args], { cwd: root });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.on('data', data => {
      output += data;
    });
  }
  const code = await new Promise(resolve => child.once('close', resolve));
  return { name, failed: code !== 0, output };
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { failed } = await check();
  process.exitCode = failed > 0 ? 1 : 0;
}
