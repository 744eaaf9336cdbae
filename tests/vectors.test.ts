/// <reference types="vite/client" />
/**
 * Known answers for every wire and file format, made by an independent program. `VECTORS` names another folder of the
 * same form.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { describe, test } from 'vitest';

interface Runner {
  /** Fails when the case does. */
  run(testCase: unknown): unknown;
}

/** Some keys are slow to derive by design, and the machine may be busy. */
const TIMEOUT_MS = 60_000;

const runners = import.meta.glob<Runner>('./known-answers/*.ts');
const folder = process.env.VECTORS ?? path.join(import.meta.dirname, 'vectors');

describe.each(readdirSync(folder))('%s', file => {
  const runner = runners[`./known-answers/${path.parse(file).name}.ts`];
  if (!runner) {
    test('is a known kind of answers', () => {
      throw new Error(`Nothing in tests/known-answers/ runs the cases of ${file}`);
    });
    return;
  }
  const text = readFileSync(path.join(folder, file), 'utf8');
  // A null says the same as no member.
  const { cases } = JSON.parse(text, (_, value) => value ?? undefined);
  for (const testCase of cases) {
    const { op, name } = testCase;
    const runCase = async () => {
      const { run } = await runner();
      await run(testCase);
    };
    test(op ? `${op}: ${name}` : name, runCase, TIMEOUT_MS);
  }
});
