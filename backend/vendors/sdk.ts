import { setTimeout as wait } from 'node:timers/promises';
import type { Backend } from '../backend';
import { SECOND } from '../clock';
import type { Bill } from '../payments/orders';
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
  const call = Object.hasOwn(calls, path) ? calls[path] : undefined;
  if (!call) throw new HttpError(404, 'No such SDK');
  sendJson(response, call(backend, await readJson(request)));
}

type Body = Record<string, unknown>;

const calls: Record<string, (backend: Backend, body: Body) => object> = {
  sms({ smsCodes }, body) {
    smsCodes.send(readText(body, 'phone'));
    return {};
  },
  messages({ smsCodes }, body) {
    const phone = readText(body, 'phone');
    return { code: smsCodes.latest().find((sent) => sent.phone === phone)?.code };
  },
  carrier: ({ identityProviders }, body) => identityProviders.loginWithCarrier(readText(body, 'phone')),
  wechat: ({ identityProviders }, body) => identityProviders.loginWithWechat(readText(body, 'account')),
  qq: ({ identityProviders }, body) => identityProviders.loginWithQq(readText(body, 'account')),
  bill: (backend, body) => findBill(backend, readOrderNum(body)),
  pay(backend, body) {
    const num = readOrderNum(body);
    findBill(backend, num);
    if (body.notice === 'late') confirmLater(backend, num);
    else backend.orders.confirmPayment(num);
    return {};
  },
};

function readText(body: Body, name: string): string {
  const value = body[name];
  if (typeof value !== 'string' || !value) throw new HttpError(400, `"${name}" is missing`);
  return value;
}

/** Reads the number of an order from the data that the gateway has created for WeChat Pay or Alipay. */
function readOrderNum(body: Body): string {
  if (body.prepayId) return readText(body, 'prepayId').replace(/^wx/, '');
  return new URLSearchParams(readText(body, 'orderInfo')).get('out_trade_no') ?? '';
}

function findBill({ orders }: Backend, orderNum: string): Bill {
  const bill = orders.getBill(orderNum);
  if (!bill) throw new HttpError(404, 'No such order');
  return bill;
}

function confirmLater({ orders }: Backend, orderNum: string): void {
  wait(LATE_NOTICE_DELAY_MS, undefined, { ref: false })
    .then(() => orders.confirmPayment(orderNum))
    .catch(console.error);
}
