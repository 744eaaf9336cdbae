/*
 * Makes a certificate for each name of 1 to 64 letters. TLS has to load it together with its key,
 * and an X.509 reader has to find the name and a signature that its own public key confirms.
 */
import { X509Certificate } from 'node:crypto';
import { createSecureContext } from 'node:tls';
import { expect, test } from 'vitest';
import { selfSignedCertificate } from './certificate';

test('every certificate is well formed, whatever its random parts', () => {
  // Names of many lengths, so that lengths and line ends fall everywhere.
  for (let length = 1; length <= 64; length++) {
    const certificate = selfSignedCertificate('n'.repeat(length));
    expect(() => createSecureContext(certificate)).not.toThrow();
    const read = new X509Certificate(certificate.cert);
    expect(read.subject).toBe(`CN=${'n'.repeat(length)}`);
    expect(read.verify(read.publicKey)).toBe(true);
  }
});
