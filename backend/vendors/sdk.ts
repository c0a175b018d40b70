import { setTimeout as wait } from 'node:timers/promises';
import { second } from '../clock';
import { HttpError, type HttpRequest, readJson, sendJson } from '../web/http';

const LATE = 15 * second;

/**
 * What the app's stand-ins for vendor SDKs talk to, at https://sdk.quon.test/NAME: each answers what the real
 * SDK would give the app. POST with a JSON object.
 *
 *   sms      {phone}       sends a code             -> {}
 *   messages {phone}       the number's newest code -> {code}, or {} without one
 *   carrier  {phone}       one-tap login            -> {token, opToken, operator}
 *   wechat   {account}     login; any name will do  -> {code}
 *   qq       {account}     login; any name will do  -> {openid}
 *   pay      {prepayId} or {orderInfo}   pays what the gateway's order said   -> {}
 *            and {notice: 'late'}        the gateway hears of it 15 s later   -> {}
 */
export async function sdk({ backend, request, response, path }: HttpRequest): Promise<void> {
  if (request.method !== 'POST') throw new HttpError(405, 'POST with a JSON object');
  const body = await readJson(request);
  const text = (name: string) => {
    const value = body[name];
    if (typeof value !== 'string' || !value) throw new HttpError(400, `"${name}" is missing`);
    return value;
  };
  const { smsCodes, identityProviders } = backend;
  const calls: Record<string, () => object> = {
    sms: () => {
      smsCodes.send(text('phone'));
      return {};
    },
    messages: () => ({ code: smsCodes.latest().find(({ phone }) => phone === text('phone'))?.code }),
    carrier: () => identityProviders.loginWithCarrier(text('phone')),
    wechat: () => identityProviders.loginWithWechat(text('account')),
    pay: () => {
      const num = body.prepayId
        ? text('prepayId').replace(/^wx/, '')
        : new URLSearchParams(text('orderInfo')).get('out_trade_no');
      if (num && body.notice === 'late')
        wait(LATE, undefined, { ref: false })
          .then(() => backend.orders.confirmPayment(num))
          .catch(console.error);
      else if (!num || !backend.orders.confirmPayment(num)) throw new HttpError(404, 'No such order');
      return {};
    },
    qq: () => identityProviders.loginWithQq(text('account')),
  };
  const call = Object.hasOwn(calls, path) ? calls[path] : undefined;
  if (!call) throw new HttpError(404, 'No such SDK');
  sendJson(response, call());
}
