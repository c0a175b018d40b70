import { constants, createPublicKey, publicEncrypt } from 'node:crypto';
import { createClient } from '@connectrpc/connect';
import { createGrpcWebTransport } from '@connectrpc/connect-web';
import type { Page } from 'playwright-core';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { demoAccounts } from '../../backend/demoAccounts';

/** Logs in at the back end, as a phone does that sends a password. */
export async function login(appAddress: string, { phone, password } = demoAccounts[0]!) {
  const client = createClient(Login, createGrpcWebTransport({ baseUrl: `${appAddress}/rpc` }));
  const { value: key } = await client.getPublicKey({});
  const encrypted = publicEncrypt(
    {
      key: createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' }),
      padding: constants.RSA_PKCS1_PADDING,
    },
    Buffer.from(password),
  );
  return client.loginByPwd({ phone, areaCode: '86', password: encrypted.toString('base64url') });
}

/** Puts values into the phone's preferences; the app reads them at its next start. */
export async function keepOnPhone(page: Page, values: Record<string, unknown>): Promise<void> {
  await page.evaluate(
    async (texts) => {
      const opening = indexedDB.open('preferences');
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      const change = opening.result.transaction('values', 'readwrite');
      for (const [key, text] of texts) change.objectStore('values').put(text, key);
      await new Promise((resolve) => {
        change.oncomplete = resolve;
      });
    },
    Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)] as const),
  );
}
