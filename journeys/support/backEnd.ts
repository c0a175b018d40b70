import { randomInt } from 'node:crypto';
import { createClient, type Transport } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { inject } from 'vitest';
import { encryptRsa } from '@/account/password/encryptRsa';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';

/** Calls one of the back end's test controls, for example `control('ban', { userId, kind: 'account' })`. */
export const control = (name: string, parameters: object) => post(`control/${name}`, parameters);

/** Makes the user's next call of an API method fail or take longer. Other users' calls aren't affected. */
export const injectFault = (
  { userId }: { userId: number },
  path: string,
  fault: { code?: number; message?: string; delay?: number },
) => control('fault', { userId, path, count: 1, ...fault });

/** Fetches one of the back end's lists for tests and moderators, such as "reports" or "people". */
export const fetchControlList = (name: string) => request(`control/${name}`);

export const newPhoneNumber = () => `13${String(randomInt(1e9)).padStart(9, '0')}`;

let transport: Transport | undefined;

/** Returns a transport with which tests call the API directly, as in `createClient(Post, gateway())`. */
export function gateway(): Transport {
  transport ??= createGrpcTransport({ baseUrl: inject('gatewayAddress') });
  return transport;
}

/** Creates an account that has neither a password nor a profile yet. */
export async function newAccount() {
  const phone = newPhoneNumber();
  await post('sdk/sms', { phone });
  const codes: { phone: string; code: string }[] = await request('control/sms');
  const { code } = codes.find((sent) => sent.phone === phone)!;
  const login = createClient(Login, gateway());
  const { userId, token } = await login.loginBySms({ phone, areaCode: '86', code });
  return { phone, userId, token };
}

/** Creates a new user with a password and a profile. */
export async function newUser({ password = 'quon2024', nickname = '小满', isFace = false } = {}) {
  const { phone, userId, token } = await newAccount();
  const user = createClient(User, gateway());
  const headers = { Authorization: `Bearer ${token}` };
  const { value: key } = await createClient(Login, gateway()).getPublicKey({});
  await user.initPwd({ password: await encryptRsa(key, password) }, { headers });
  await user.initProfile({ nickname, birthday: '1999-06-18', isFace }, { headers });
  return { phone, password, userId, token };
}

const post = (path: string, body: object) => request(path, { method: 'POST', body: JSON.stringify(body) });

async function request(path: string, init?: RequestInit) {
  const response = await fetch(`${inject('storeAddress')}/${path}`, init);
  if (!response.ok) throw new Error(`${path} answered ${response.status}: ${await response.text()}`);
  return response.json();
}
