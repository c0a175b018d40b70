import { setTimeout as wait } from 'node:timers/promises';
import { SECOND } from '../clock';
import { HttpError, type HttpRequest, readJson, sendJson } from '../web/http';

const LATE_NOTICE_DELAY_MS = 15 * SECOND;

/**
 * The server side of the simulated vendor SDKs, at https://sdk.quon.test/NAME. Each returns what the real SDK
 * would return to the app. Send a JSON object with POST.
 *
 *   sms      {phone}                     sends a login code                           -> {}
 *   messages {phone}                     the latest code for this number, if any      -> {code}
 *   carrier  {phone}                     login without a code                         -> {token, opToken, operator}
 *   wechat   {account}                   login with any account name                  -> {code}
 *   qq       {account}                   login with any account name                  -> {openid}
 *   bill     {prepayId} or {orderInfo}   what an order costs, and its title           -> {titles, price}
 *   pay      {prepayId} or {orderInfo}   pays an order from the gateway               -> {}
 *            and {notice: 'late'}        the gateway is notified after 15 seconds     -> {}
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
  const readOrderNum = () =>
    body.prepayId
      ? text('prepayId').replace(/^wx/, '')
      : new URLSearchParams(text('orderInfo')).get('out_trade_no');
  const calls: Record<string, () => object> = {
    sms: () => {
      smsCodes.send(text('phone'));
      return {};
    },
    messages: () => ({ code: smsCodes.latest().find(({ phone }) => phone === text('phone'))?.code }),
    carrier: () => identityProviders.loginWithCarrier(text('phone')),
    wechat: () => identityProviders.loginWithWechat(text('account')),
    bill: () => {
      const bill = backend.orders.getBill(readOrderNum() ?? '');
      if (!bill) throw new HttpError(404, 'No such order');
      return bill;
    },
    pay: () => {
      const num = readOrderNum();
      if (num && body.notice === 'late')
        wait(LATE_NOTICE_DELAY_MS, undefined, { ref: false })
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
