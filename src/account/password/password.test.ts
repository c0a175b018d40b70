import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto';
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { InitReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { startTestAccount } from '../testAccount';
import { encryptRsa } from './encryptRsa';
import { InitPasswordController } from './InitPasswordController';
import { encryptPasswordRsa } from './serverKey';

const makeServer = (modulusLength = 1024) => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength });
  const decrypt = (text: string) => {
    const padding = constants.RSA_NO_PADDING;
    const block = privateDecrypt({ key: privateKey, padding }, Buffer.from(text, 'base64url'));
    expect(block.subarray(0, 2)).toEqual(Buffer.from([0, 2]));
    return block.subarray(block.indexOf(0, 2) + 1).toString();
  };
  return { key: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'), decrypt };
};

it('encryptRsa produces a different text each time, which the private key decrypts', async () => {
  for (const size of [1024, 1032, 2048]) {
    const { key, decrypt } = makeServer(size);
    const password = '密码'.repeat(10);
    const texts = await Promise.all(Array.from({ length: 20 }, () => encryptRsa(key, password)));
    expect(new Set(texts).size).toBe(20);
    for (const text of texts) {
      expect(text).toMatch(/^[\w-]+$/);
      expect(decrypt(text)).toBe(password);
    }
  }
  await expect(encryptRsa(makeServer().key, 'x'.repeat(118))).rejects.toThrow('too long');
});

it.each([
  ['uses a stored key in quotes', (key: string) => `"${key}"`, []],
  ['fetches the key if none is stored', () => '', ['GetPublicKey']],
  ['fetches the key if the stored one is invalid', () => 'MIIB', ['GetPublicKey']],
])('encryptPasswordRsa %s', async (_, stored, expectedCalls) => {
  const { key, decrypt } = makeServer();
  const { services, calls } = await startTestAccount({
    preferences: { rsa_key: stored(key) },
    login: { getPublicKey: () => ({ value: key }) },
  });
  expect(decrypt((await encryptPasswordRsa(services.store, 'secret'))!)).toBe('secret');
  expect(decrypt((await encryptPasswordRsa(services.store, 'again'))!)).toBe('again');
  expect(calls).toEqual(expectedCalls);
});

it('a new password must be entered twice, and is encrypted with a new key after the server rejects it', async () => {
  const [old, current] = [makeServer(), makeServer()];
  const phone = await startTestAccount({
    preferences: { token: 'token-1', rsa_key: old.key },
    login: { getPublicKey: () => ({ value: current.key }) },
    user: {
      initPwd({ password }) {
        if (current.decrypt(password) !== 'abcdef') throw new Error('unreadable');
        return create(InitReplySchema, { status: UserStatus.UnsetRequiredProfile });
      },
    },
  });
  const account = new InitPasswordController(phone.services);
  const submit = async (password: string, confirmation: string) => {
    account.password.setText(password);
    account.confirmation.setText(confirmation);
    await account.submit();
    return phone.toast;
  };
  expect(await submit('abcde', 'abcde')).toBe('密码至少6位');
  expect(await submit('abcdef', 'abcdeg')).toBe('两次输入的密码不一致');
  expect(account.confirmation.isInvalid).toBe(true);
  expect(phone.calls).toEqual([]);

  await submit('abcdef', 'abcdef');
  expect(phone.page[0]).toBe('/login_login_main');
  await submit('abcdef', 'abcdef');
  expect(phone.page[0]).toBe('/login_init_profile');
  expect(current.decrypt(phone.services.store.getString('password'))).toBe('abcdef');
});
