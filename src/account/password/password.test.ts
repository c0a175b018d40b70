/*
 * Tests password encryption from the RSA padding up to the page for a new password. `makeServer`
 * plays the server with a real key pair, so a test can decrypt what the app has sent or stored.
 * The later tests vary the stored `rsa_key` to check when the app reuses, replaces or forgets it.
 */
import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto';
import { create } from '@bufbuild/protobuf';
import { describe, expect, it } from 'vitest';
import { InitReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { encryptRsa } from './encryptRsa';
import { InitPasswordController } from './InitPasswordController';
import { encryptPasswordRsa } from './serverKey';

/** Creates the key pair of a server. `decrypt` returns the text without its padding. */
const makeServer = (modulusLength = 1024) => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength });
  const decrypt = (text: string) => {
    // Without padding, `privateDecrypt` returns the whole block, so the test can check the padding
    // itself.
    const padding = constants.RSA_NO_PADDING;
    const block = privateDecrypt({ key: privateKey, padding }, Buffer.from(text, 'base64url'));
    expect(block.subarray(0, 2)).toEqual(Buffer.from([0, 2]));
    // The search starts at index 2 because the block itself begins with 00. The next 00 ends the
    // random bytes, and the message follows.
    return block.subarray(block.indexOf(0, 2) + 1).toString();
  };
  return { key: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'), decrypt };
};

// The ciphertexts have 128, 129 and 256 bytes. Divided by 3 they leave 2, 0 and 1, so Base64 would
// end in one, no and two "=" signs, which must all be gone.
it.each([1024, 1032, 2048])(
  'encryptRsa returns a new, decryptable ciphertext on every call with a %i-bit key',
  async (keyBits) => {
    const { key, decrypt } = makeServer(keyBits);
    // Each character takes 3 bytes in UTF-8, so these 20 characters make 60 bytes.
    const password = '密码'.repeat(10);
    const texts = await Promise.all(Array.from({ length: 20 }, () => encryptRsa(key, password)));
    expect(new Set(texts).size).toBe(20);
    for (const text of texts) {
      expect(text).toMatch(/^[\w-]+$/);
      expect(decrypt(text)).toBe(password);
    }
  },
);

it('encryptRsa rejects a text that is too long for the key', async () => {
  // A 1024-bit key has 128 bytes. 128 - 118 - 3 leaves 7 bytes of padding, one less than the
  // minimum of 8.
  await expect(encryptRsa(makeServer().key, 'x'.repeat(118))).rejects.toThrow('too long');
});

it.each([
  ['accepts quotes around a stored key', (key: string) => `"${key}"`, []],
  ['fetches the key if no key is stored', () => '', ['GetPublicKey']],
  ['fetches the key if the stored key is invalid', () => 'MIIB', ['GetPublicKey']],
])('encryptPasswordRsa %s', async (_, stored, expectedCalls) => {
  const { key, decrypt } = makeServer();
  const { services, calls } = await startTestLogin({
    preferences: { rsa_key: stored(key) },
    login: { getPublicKey: () => ({ value: key }) },
  });
  expect(decrypt((await encryptPasswordRsa(services.store, 'secret'))!)).toBe('secret');
  // The second password must use the key stored by the first call, so `GetPublicKey` is expected
  // once at most.
  expect(decrypt((await encryptPasswordRsa(services.store, 'again'))!)).toBe('again');
  expect(calls).toEqual(expectedCalls);
});

describe('a new password', () => {
  /** Opens the page for a new password. The phone has stored an old key of the server. */
  async function openPage() {
    const oldServer = makeServer();
    const server = makeServer();
    const app = await startTestLogin({
      preferences: { token: 'token-1', rsa_key: oldServer.key },
      login: { getPublicKey: () => ({ value: server.key }) },
      user: {
        initPwd({ password }) {
          // A password encrypted with the old key can't be read here, so the request fails.
          if (server.decrypt(password) !== 'abcdef') throw new Error('unreadable');
          return create(InitReplySchema, { status: UserStatus.UnsetRequiredProfile });
        },
      },
    });
    const account = new InitPasswordController(app.services);
    const submit = async (password: string, confirmation: string) => {
      account.password.setText(password);
      account.confirmation.setText(confirmation);
      await account.submit();
    };
    return { app, server, account, submit };
  }

  it('must have at least 6 characters', async () => {
    const { app, submit } = await openPage();
    await submit('abcde', 'abcde');
    expect(app.toast).toBe(t('invalidPassword'));
    expect(app.calls).toEqual([]);
  });

  it('must be entered twice', async () => {
    const { app, account, submit } = await openPage();
    await submit('abcdef', 'abcdeg');
    expect(app.toast).toBe(t('passwordsDiffer'));
    expect(account.confirmation.isInvalid).toBe(true);
    expect(app.calls).toEqual([]);
  });

  it('is accepted on the user’s second try if the server’s encryption key has changed', async () => {
    const { app, server, submit } = await openPage();
    // Uses the old key and fails, which removes the key. The second try then fetches the new one.
    await submit('abcdef', 'abcdef');
    expect(app.page[0]).toBe('/login_login_main');
    await submit('abcdef', 'abcdef');
    expect(app.page[0]).toBe('/login_init_profile');
    // The store holds the encrypted password, not the typed text.
    expect(server.decrypt(app.services.store.getString('password'))).toBe('abcdef');
  });
});
