import { createClient } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import type { Page } from 'playwright-core';
import { inject } from 'vitest';
import { encryptRsa } from '@/account/password/encryptRsa';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { testAccounts } from '../../backend/seed/demoAccounts';
import { newPhone, type Phone, type PhoneOptions } from './phone';
import { storePreferences } from './storePreferences';

/** Each test worker uses its own account from the seed data. */
const workerAccount = testAccounts[Number(process.env.VITEST_POOL_ID) % testAccounts.length]!;

const guides = ['map', 'near', 'city', 'feed'];
const dismissedGuides = Object.fromEntries(guides.map((guide) => [`is_show_guid_${guide}`, true]));

/**
 * Opens the app on a new phone, with a logged-in user who has dismissed all guides. This login logs the user
 * out on their previous phone.
 */
export async function signedInPhone(options: PhoneOptions = {}, account = workerAccount): Promise<Phone> {
  const preferences = await loggedInPreferences(inject('gatewayAddress'), account);
  const phone = await newPhone({ preferences, ...options });
  await phone.page.getByTestId('main').waitFor();
  return phone;
}

/** Stores a login on a phone that still shows the consent dialog. The app uses the login after a restart. */
export async function storeLogin(page: Page, gateway: string, account: typeof workerAccount): Promise<void> {
  await page.getByTestId('consent').waitFor();
  await storePreferences(page, await loggedInPreferences(gateway, account));
}

/** Logs the account in and returns what the app stores on the phone after a login. */
export async function loggedInPreferences(gateway: string, account: typeof workerAccount) {
  const { token, status } = await login(gateway, account);
  return { first_open: true, ...dismissedGuides, token, user_status: status };
}

/** Logs in with the account's password by calling the API directly, without the app. */
export async function login(gateway: string, { phone, password }: typeof workerAccount) {
  const client = createClient(Login, createGrpcTransport({ baseUrl: gateway }));
  const { value: key } = await client.getPublicKey({});
  return client.loginByPwd({ phone, areaCode: '86', password: await encryptRsa(key, password) });
}
