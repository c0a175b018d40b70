import { cbc } from '@noble/ciphers/aes.js';
import { x25519 } from '@noble/curves/ed25519.js';
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { fromBase64, toBase64, toBase64Bytes } from './base64';
import { FormatError } from './FormatError';
import type { RecvPacket, SendPacket } from './packets';
import { PacketType } from './packets';

const KEY_LENGTH = 32;
/** The AES key and the IV are strings of 16 ASCII characters, which are used as bytes. */
const ASCII_16 = /^[\0-\x7f]{16}$/;

const utf8 = new TextEncoder();
const lenientUtf8 = new TextDecoder('utf-8', { ignoreBOM: true });

/** An X25519 key pair. Each connection uses its own. */
interface KeyPair {
  privateKey: Uint8Array;
  publicKey: Uint8Array;
}

export function makeKeyPair(randomBytes: (length: number) => Uint8Array): KeyPair {
  const privateKey = randomBytes(KEY_LENGTH);
  return { privateKey, publicKey: x25519.getPublicKey(privateKey) };
}

/**
 * Client and server derive the same cipher, each from its own private key and the other side's public key.
 */
export function deriveSessionCipher(privateKey: Uint8Array, peerKey: string, salt: string): SessionCipher {
  if (privateKey.length !== KEY_LENGTH) throw new FormatError('Invalid SVProto handshake private key');
  const shared = sharedSecret(privateKey, readPeerKey(peerKey, salt));
  // The protocol defines the AES key as the first half of this hash in hexadecimal digits, and the salt as IV.
  const aesKey = bytesToHex(md5(toBase64Bytes(shared))).slice(0, 16);
  return new SessionCipher(aesKey, salt);
}

/** Decodes the other side's public key. Also checks the salt, which the server sends together with the key. */
function readPeerKey(text: string, salt: string): Uint8Array {
  let key: Uint8Array | undefined;
  try {
    key = fromBase64(text);
  } catch {
    // The next check also reports invalid Base64.
  }
  if (key?.length !== KEY_LENGTH || !ASCII_16.test(salt)) {
    throw new FormatError('Invalid SVProto server key or IV');
  }
  return key;
}

function sharedSecret(privateKey: Uint8Array, peerKey: Uint8Array): Uint8Array {
  try {
    return x25519.getSharedSecret(privateKey, peerKey);
  } catch {
    // The length of the server's key was already checked. So the only possible error is a shared secret of
    // zeros, which X25519 rejects.
    throw new FormatError('Invalid SVProto shared secret');
  }
}

/** Encrypts and signs the messages of one connection. */
export class SessionCipher {
  private readonly key: Uint8Array;
  private readonly iv: Uint8Array;

  constructor(key: string, iv: string) {
    if (!ASCII_16.test(key) || !ASCII_16.test(iv)) throw new FormatError('Invalid SVProto AES key or IV');
    this.key = utf8.encode(key);
    this.iv = utf8.encode(iv);
  }

  encrypt(text: string): string {
    return toBase64(this.encryptBytes(text));
  }

  decrypt(base64: string): string {
    return lenientUtf8.decode(cbc(this.key, this.iv).decrypt(fromBase64(base64)));
  }

  /** The signature of a packet: 32 hexadecimal digits that can be computed only with the session's key. */
  msgKey(text: string): string {
    return bytesToHex(md5(toBase64Bytes(this.encryptBytes(text))));
  }

  private encryptBytes(text: string): Uint8Array {
    return cbc(this.key, this.iv).encrypt(utf8.encode(text));
  }
}

/** Encrypts the payload and signs the packet. */
export function encryptPacket<P extends SendPacket | RecvPacket>(packet: P, cipher: SessionCipher): P {
  const encrypted = { ...packet, payload: cipher.encrypt(packet.payload) };
  encrypted.msgKey = computeMsgKey(encrypted, cipher);
  return encrypted;
}

/** Decrypts the payload. Returns undefined if the packet's signature is wrong. */
export function decryptPacket<P extends SendPacket | RecvPacket>(
  packet: P,
  cipher: SessionCipher,
): P | undefined {
  if (packet.msgKey !== computeMsgKey(packet, cipher)) return undefined;
  return { ...packet, payload: cipher.decrypt(packet.payload) };
}

function computeMsgKey(packet: SendPacket | RecvPacket, cipher: SessionCipher): string {
  const { clientMsgNo, channelId, channelType, payload } = packet;
  const messageFields =
    packet.type === PacketType.send
      ? `${packet.clientSeq}${clientMsgNo}`
      : `${packet.messageId}${packet.messageSeq}${clientMsgNo}${packet.messageTime}${packet.fromUID}`;
  return cipher.msgKey(`${messageFields}${channelId}${channelType}${payload}`);
}
