import sodium from 'libsodium-wrappers-sumo';
import { beforeAll, expect, test } from 'vitest';
import nameService from '../tests/vectors/name-service.json';
import { hashOfName, nameRecord, olderNameRecord } from './names';

beforeAll(() => sodium.ready);

const readable = nameService.cases.filter(({ account_id }) => account_id !== undefined);

test.each(readable)(
  '$name has the known record of the $record',
  entry => {
    const { name, name_hash, account_id = '', result } = entry;
    expect(hashOfName(name)).toBe(name_hash);
    const record =
      'nonce' in result && result.nonce
        ? nameRecord(name, account_id, Buffer.from(result.nonce, 'hex'))
        : olderNameRecord(name, account_id);
    expect(record).toEqual(result);
  },
  30_000,
);
