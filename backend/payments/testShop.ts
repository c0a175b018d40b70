import { expect } from 'vitest';
import { Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { TestBackend } from '../testBackend';

export const ONE_MONTH = 'Quon_vip_auto_1';
export const THREE_MONTHS = 'Quon_vip_auto_2';
export const PIN = 'quon_shadow';

/** A back end for tests in which users buy something. */
export class TestShop extends TestBackend {
  /**
   * Orders a product with WeChat Pay. `pay` simulates the payment in the WeChat app, and returns the HTTP
   * status.
   */
  async order(
    token: string,
    productIdentity: string,
  ): Promise<{ orderNum: string; pay: () => Promise<number> }> {
    const { orderNum, orderInfo } = await this.client(Wechat, token).appPay({ productIdentity });
    const body = JSON.stringify({ prepayId: orderInfo!.prepayId });
    const pay = async () => (await fetch(`${this.web}/sdk/pay`, { method: 'POST', body })).status;
    return { orderNum, pay };
  }

  async buy(token: string, product: string): Promise<void> {
    const { pay } = await this.order(token, product);
    expect(await pay()).toBe(200);
  }

  async sparksOf(token: string): Promise<number> {
    return (await this.client(Product, token).getCoin({})).coin;
  }
}
