import { createClient } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import type { Page } from 'playwright-core';
import { inject } from 'vitest';
import { encryptRsa } from '@/account/password/encryptRsa';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { testAccounts } from '../../backend/seed/demoAccounts';
import { keepOnPhone } from './keepOnPhone';
import { type Phone, type PhoneOptions, phone } from './phone';

/** Of the seed data; for each worker another one. */
const ownAccount = testAccounts[Number(process.env.VITEST_POOL_ID) % testAccounts.length]!;

const guides = ['map', 'near', 'city', 'feed'];
const seenGuides = Object.fromEntries(guides.map((guide) => [`is_show_guid_${guide}`, true]));

/**
 * A phone on whose root screen somebody is logged in who knows his way around. Accounts can be used on one phone at
 * a time.
 */
export async function signedInPhone(options: PhoneOptions = {}, account = ownAccount): Promise<Phone> {
  const opened = await phone({ kept: await signIn(inject('gatewayAddress'), account), ...options });
  await opened.page.getByTestId('main').waitFor();
  return opened;
}

/** On a phone that shows the app for the first time: its next start finds the account logged in. */
export async function signInAt(page: Page, gateway: string, account: typeof ownAccount): Promise<void> {
  await page.getByTestId('consent').waitFor();
  await keepOnPhone(page, await signIn(gateway, account));
}

/** Logs in, and gives what the phone keeps of it. */
export async function signIn(gateway: string, account: typeof ownAccount) {
  const { token, status } = await login(gateway, account);
  return { first_open: true, ...seenGuides, token, user_status: status };
}

/** Logs in at the back end, as a phone does that sends a password. */
export async function login(gateway: string, { phone, password }: typeof ownAccount) {
  const client = createClient(Login, createGrpcTransport({ baseUrl: gateway }));
  const { value: key } = await client.getPublicKey({});
  return client.loginByPwd({ phone, areaCode: '86', password: await encryptRsa(key, password) });
}
