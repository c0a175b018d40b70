import { randomInt } from 'node:crypto';
import { createClient, type Transport } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { inject } from 'vitest';
import { encryptRsa } from '@/account/password/encryptRsa';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';

/** Moves a lever of the back end's control interface: `control('ban', { userId, kind: 'account' })`. */
export const control = (lever: string, order: object) => post(`control/${lever}`, order);

/** Somebody's next call of a method fails or takes long. Those of others, who use the back end meanwhile, don't. */
export const disturb = (
  { userId }: { userId: number },
  path: string,
  fault: { code?: number; message?: string; delay?: number },
) => control('fault', { userId, path, count: 1, ...fault });

/** What the back end has kept for those who look after it: `controlList('reports')`. */
export const controlList = (name: string) => ask(`control/${name}`);

/** A number that belongs to nobody yet. */
export const newPhoneNumber = () => `13${String(randomInt(1e9)).padStart(9, '0')}`;

let transport: Transport | undefined;

/** The way to the gateway. */
export function gateway(): Transport {
  transport ??= createGrpcTransport({ baseUrl: inject('gatewayAddress') });
  return transport;
}

/** Somebody who has logged in for the first time and has nothing yet. */
export async function newAccount() {
  const phone = newPhoneNumber();
  await post('sdk/sms', { phone });
  const codes: { phone: string; code: string }[] = await ask('control/sms');
  const { code } = codes.find((sent) => sent.phone === phone)!;
  const login = createClient(Login, gateway());
  const { userId, token } = await login.loginBySms({ phone, areaCode: '86', code });
  return { phone, userId, token };
}

/** Somebody of this test's own, with a password and a profile. */
export async function newUser({ password = 'quon2024', nickname = '小满', isFace = false } = {}) {
  const { phone, userId, token } = await newAccount();
  const user = createClient(User, gateway());
  const headers = { Authorization: `Bearer ${token}` };
  const { value: key } = await createClient(Login, gateway()).getPublicKey({});
  await user.initPwd({ password: await encryptRsa(key, password) }, { headers });
  await user.initProfile({ nickname, birthday: '1999-06-18', isFace }, { headers });
  return { phone, password, userId, token };
}

const post = (path: string, body: object) => ask(path, { method: 'POST', body: JSON.stringify(body) });

async function ask(path: string, init?: RequestInit) {
  const response = await fetch(`${inject('storeAddress')}/${path}`, init);
  if (!response.ok) throw new Error(`${path} answers ${response.status}: ${await response.text()}`);
  return response.json();
}
