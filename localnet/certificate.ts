/**
 * A self-signed TLS certificate, written in DER by hand: just enough X.509 for peers that accept
 * any certificate, as clients do with service nodes.
 */
import { generateKeyPairSync, randomBytes, sign } from 'node:crypto';

const SEQUENCE = 0x30;
const SET = 0x31;
const INTEGER = 0x02;
const BIT_STRING = 0x03;
const OCTET_STRING = 0x04;
const OBJECT_ID = 0x06;
const UTF8_STRING = 0x0c;
const UTC_TIME = 0x17;

const ECDSA_WITH_SHA256 = der(SEQUENCE, der(OBJECT_ID, Buffer.from('2a8648ce3d040302', 'hex')));
/** Some TLS libraries read no other, whatever they are told to accept. */
const VERSION_3 = der(0xa0, der(INTEGER, Buffer.from([2])));
const COMMON_NAME = der(OBJECT_ID, Buffer.from('550403', 'hex'));
const ALTERNATIVE_NAME = der(OBJECT_ID, Buffer.from('551d11', 'hex'));

const YEARS_VALID = 10;

export interface Certificate {
  readonly key: string;
  readonly cert: string;
}

/** Clients that check it need the address of the server, as "127.0.0.1", and the certificate itself as an authority. */
export function selfSignedCertificate(commonName: string, address?: string): Certificate {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const name = der(
    SEQUENCE,
    der(SET, der(SEQUENCE, COMMON_NAME, der(UTF8_STRING, Buffer.from(commonName)))),
  );
  const now = new Date();
  const content = der(
    SEQUENCE,
    VERSION_3,
    // The serial number: a positive one, which a random first byte might not give.
    der(INTEGER, Buffer.from([0x40]), randomBytes(15)),
    ECDSA_WITH_SHA256,
    name,
    der(SEQUENCE, utcTime(now, 0), utcTime(now, YEARS_VALID)),
    name,
    publicKey.export({ format: 'der', type: 'spki' }),
    ...(address ? [extensions(alternativeName(address))] : []),
  );
  const signature = sign('sha256', content, privateKey);
  const certificate = der(SEQUENCE, content, ECDSA_WITH_SHA256, bitString(signature));
  return {
    key: privateKey.export({ format: 'pem', type: 'pkcs8' }).toString(),
    cert: pem(certificate),
  };
}

function pem(certificate: Buffer): string {
  const lines = certificate.toString('base64').match(/.{1,64}/g) ?? [];
  return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
}

function der(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const size = content.length;
  // The shortest form is the only right one.
  const length =
    size < 0x80 ? [size] : size < 0x100 ? [0x81, size] : [0x82, size >> 8, size & 0xff];
  return Buffer.concat([Buffer.from([tag, ...length]), content]);
}

const extensions = (...list: Buffer[]) => der(0xa3, der(SEQUENCE, ...list));

function alternativeName(address: string): Buffer {
  const name = der(0x87, Buffer.from(address.split('.').map(Number)));
  return der(SEQUENCE, ALTERNATIVE_NAME, der(OCTET_STRING, der(SEQUENCE, name)));
}

function bitString(bytes: Buffer): Buffer {
  return der(BIT_STRING, Buffer.from([0]), bytes);
}

/** As 260131095900Z. The two-digit year reaches to 2049. */
function utcTime(date: Date, yearsLater: number): Buffer {
  const later = new Date(date);
  later.setUTCFullYear(date.getUTCFullYear() + yearsLater);
  const digits = later.toISOString().replace(/\D/g, '').slice(2, 14);
  return der(UTC_TIME, Buffer.from(`${digits}Z`));
}
