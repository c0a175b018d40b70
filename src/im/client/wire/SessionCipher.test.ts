/*
 * Checks the key agreement, encryption and signatures of the IM connection against fixed expected
 * values. A private key, the peer's public key and a salt give a `SessionCipher`, which
 * `encryptPacket` and `decryptPacket` then use. The same text must always give the same
 * ciphertext, or the comparisons with constants would fail. The last tests check which input is
 * rejected, and with which error.
 */
import { describe, expect, it } from 'vitest';
import { toBase64 } from './base64';
import { PacketType, type RecvPacket, type SendPacket } from './packets';
import {
  decryptPacket,
  deriveSessionCipher,
  encryptPacket,
  makeKeyPair,
  SessionCipher,
} from './SessionCipher';
import { bytes } from './testBytes';

// The key pairs are from RFC 7748, section 6.1. The other expected values were computed with OpenSSL.
const alicePrivate = '77076d0a7318a57d3c16c17251b26645df4c2f87ebc0992ab177fba51db92c2a';
const alicePublic = 'hSDwCYkwp1R0i33ctD73Wg2/Og0mOBr066SpjqqbTmo=';
const bobPrivate = '5dab087e624a8a4b79e17f8b83800ee66f3bb1292618b6fd1c2f8b27ff88e0eb';
const bobPublic = '3p7bfXt9wbTTW2HC7OQ1Nz+DQ8hbeGdNrfx+FG+IK08=';
/**
 * Has 16 ASCII characters. The tests below show that 15 characters, or one outside ASCII, are
 * rejected.
 */
const salt = 'quonquonquonquon';
/**
 * The text has 26 characters but 30 bytes in UTF-8, because each Chinese character takes three.
 * With padding, that makes the 32 bytes that `payload` contains in Base64.
 */
const content = '{"type":11,"content":"你好"}';
const payload = 'oHto55M9wl4LcuLCste1XldUBcfeHwrQGYEMmc854UQ=';

const recv: RecvPacket = {
  type: PacketType.recv,
  flags: 0,
  setting: 0,
  msgKey: '0b59bc83dd6e08fa67af5875f2ec00de',
  fromUID: 'u2',
  channelId: 'u1',
  channelType: 1,
  expire: 0,
  clientMsgNo: 'm1',
  messageId: '18446744073709551615',
  messageSeq: 7,
  messageTime: 1700000000,
  topic: '',
  payload,
};
/**
 * The payload is the same as in `recv`, but `msgKey` differs, so a signature can't be carried over
 * from one packet type to the other.
 */
const send: SendPacket = {
  type: PacketType.send,
  flags: 0,
  setting: 0,
  clientSeq: 5,
  clientMsgNo: 'm1',
  channelId: 'u1',
  channelType: 1,
  expire: 0,
  msgKey: 'ba10bd560e5e346e463271a42194a93d',
  topic: '',
  payload,
};

describe('SessionCipher', () => {
  const cipher = deriveSessionCipher(bytes(alicePrivate), bobPublic, salt);

  it('derives the same public key from a private key as OpenSSL', () => {
    // The callback supplies the private key's bytes, which makes the key pair predictable.
    const { publicKey } = makeKeyPair(() => bytes(alicePrivate));
    expect(toBase64(publicKey)).toBe(alicePublic);
  });

  // Each side combines its own private key with the other's public key, and both must arrive at
  // the same cipher.
  it.each([
    ['Alice', cipher],
    ['Bob', deriveSessionCipher(bytes(bobPrivate), alicePublic, salt)],
  ])('encrypts and signs exactly like OpenSSL with the private key of %s', (_, side) => {
    expect(side.encrypt(content)).toBe(payload);
    expect(side.decrypt(payload)).toBe(content);
    // `encryptPacket` must fill in both the ciphertext and `msgKey`. `decryptPacket` replaces only
    // the payload and keeps `msgKey`.
    expect(encryptPacket({ ...send, payload: content, msgKey: '' }, side)).toEqual(send);
    expect(decryptPacket(recv, side)).toEqual({ ...recv, payload: content });
  });

  // `msgKey` stays as it was, so it no longer matches the changed field. The two message ids
  // differ only in the last digit and would be equal as JavaScript numbers, so the signature must
  // use the string.
  it.each<Partial<RecvPacket>>([
    { messageId: '18446744073709551614' },
    { messageSeq: 8 },
    { clientMsgNo: 'm2' },
    { messageTime: 1700000001 },
    { fromUID: 'u3' },
    { channelId: 'u2' },
    { channelType: 2 },
    { payload: payload.replace('o', 'p') },
  ])('rejects a received packet if a signed field was changed to %j', (change) => {
    expect(decryptPacket({ ...recv, ...change }, cipher)).toBeUndefined();
  });

  // The ciphertext of an empty text can't be empty itself, since `decrypt` throws on that.
  it('encrypts and decrypts an empty text', () => {
    expect(cipher.decrypt(cipher.encrypt(''))).toBe('');
  });

  it('rejects an empty ciphertext', () => {
    expect(() => cipher.decrypt('')).toThrow('empty ciphertext');
  });

  const invalidPeer = 'Invalid SVProto server key or IV';
  const tooShort = new Uint8Array(31);
  // This key has the required 32 bytes, so it is rejected only at the shared secret, with a
  // different error.
  const weakKey = toBase64(new Uint8Array(32));
  // With é, the salt still has 16 characters but 17 bytes in UTF-8, so counting characters isn't
  // enough.
  it.each([
    [
      'a private key of 31 bytes',
      'Invalid SVProto handshake private key',
      () => deriveSessionCipher(tooShort, bobPublic, salt),
    ],
    [
      'a public key of 31 bytes',
      invalidPeer,
      () => deriveSessionCipher(bytes(alicePrivate), toBase64(tooShort), salt),
    ],
    [
      'a public key that isn’t Base64',
      invalidPeer,
      () => deriveSessionCipher(bytes(alicePrivate), 'no Base64', salt),
    ],
    [
      'a salt of 15 characters',
      invalidPeer,
      () => deriveSessionCipher(bytes(alicePrivate), bobPublic, salt.slice(1)),
    ],
    [
      'a salt that isn’t ASCII',
      invalidPeer,
      () => deriveSessionCipher(bytes(alicePrivate), bobPublic, `${salt.slice(1)}é`),
    ],
    [
      'a public key of zeros',
      'Invalid SVProto shared secret',
      () => deriveSessionCipher(bytes(alicePrivate), weakKey, salt),
    ],
    ['an empty AES key', 'Invalid SVProto AES key or IV', () => new SessionCipher('', salt)],
  ])('rejects %s', (_, error, derive) => {
    expect(derive).toThrow(error);
  });
});
