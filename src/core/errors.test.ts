import { expect, test } from 'vitest';
import { EmptySwarmError, HTTPError } from './errors';

test('an HTTP error begins with its status', () => {
  expect(new HTTPError('x', { status: 502 }).message).toBe('502 Error: x');
});

test('an empty swarm is that of the id without its device number', () => {
  expect(new EmptySwarmError('c7ab.1', 'x').pubkey).toBe('c7ab');
});
