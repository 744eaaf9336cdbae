import { expect } from 'vitest';
import {
  type Deletion,
  findMembersWithoutProof,
  signDeletion,
  signRetrieve,
} from '../../src/network/signed-requests';
import { byOperation, type ExpectedError, expectOutcome } from '../support/known-answer';

interface SignedCase {
  account_id: string;
  ed25519_public: string;
  ed25519_private: string;
  params: object;
}

interface RetrieveCase extends SignedCase {
  timestamp: number;
  last_hash?: string;
  namespace?: number;
}

type DeletionCase = SignedCase & { op: 'delete' | 'delete_all' } & Subject;

interface Subject {
  timestamp?: number;
  messages?: string[];
}

interface AnswerCase extends Subject {
  method: 'delete' | 'delete_all';
  account_id: string;
  swarm: Parameters<typeof findMembersWithoutProof>[2];
  failed?: string[];
  error?: ExpectedError;
}

const keyPairOf = ({ ed25519_public, ed25519_private }: SignedCase) => ({
  pubKey: ed25519_public,
  privKey: ed25519_private,
});

const deletionOf = (method: string, { timestamp, messages }: Subject) =>
  (method === 'delete' ? { method, messages } : { method, timestamp }) as Deletion;

async function runRetrieve(testCase: RetrieveCase): Promise<void> {
  const { account_id: pubKey, last_hash: lastHash = '', namespace, timestamp, params } = testCase;
  const request = { pubKey, lastHash, namespace };
  expect(await signRetrieve(request, timestamp, keyPairOf(testCase))).toEqual(params);
}

async function runDeletion(testCase: DeletionCase): Promise<void> {
  const deletion = deletionOf(testCase.op, testCase);
  const params = await signDeletion(testCase.account_id, deletion, keyPairOf(testCase));
  expect(params).toEqual(testCase.params);
}

async function runAnswer(testCase: AnswerCase): Promise<void> {
  const { account_id, method, swarm, failed, error } = testCase;
  await expectOutcome(
    () => findMembersWithoutProof(account_id, deletionOf(method, testCase), swarm),
    { result: failed, error },
  );
}

const operations = {
  retrieve: runRetrieve,
  delete: runDeletion,
  delete_all: runDeletion,
  answer: runAnswer,
};

export const run = byOperation(operations);
