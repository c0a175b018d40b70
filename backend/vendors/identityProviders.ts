import { randomUUID } from 'node:crypto';
import { ConnectChannel } from '@/api/schema/gen/user/v1/user_pb';
import { type Clock, minute } from '../clock';
import { repeatableFor } from './smsCodes';

const vouchedFor = 10 * minute;

/**
 * The other side of the SDKs for logging in: WeChat, QQ and the phone's carrier. Each vouches for the person
 * at the phone for a few minutes. Whoever merely knows somebody's open id or number gets nowhere with it.
 */
export class IdentityProviders {
  private readonly vouchers = new Map<string, { identity: string; until: number }>();

  constructor(private readonly now: Clock) {}

  /** WeChat gives the app a code, which only the gateway can exchange for the open id. */
  loginWithWechat(account: string): { code: string } {
    const code = randomUUID();
    this.vouch(`code ${code}`, `wechat-${account}`);
    return { code };
  }

  wechatIdentity(code: string): string | undefined {
    const openId = this.redeem(`code ${code}`);
    if (openId) this.vouch(`${ConnectChannel.WECHAT} ${openId}`, openId);
    return openId;
  }

  /** QQ gives the app the open id itself. */
  loginWithQq(account: string): { openid: string } {
    const openid = `qq-${account}`;
    this.vouch(`${ConnectChannel.QQ} ${openid}`, openid);
    return { openid };
  }

  /** Whether the owner of this open id logged in there a moment ago. */
  confirms(channel: ConnectChannel, openId: string): boolean {
    return (this.vouchers.get(`${channel} ${openId}`)?.until ?? 0) > this.now();
  }

  loginWithCarrier(phone: string): { token: string; opToken: string; operator: string } {
    const token = randomUUID();
    this.vouch(`carrier ${token}`, phone);
    return { token, opToken: randomUUID(), operator: 'CMCC' };
  }

  carrierNumber(token: string): string | undefined {
    return this.redeem(`carrier ${token}`);
  }

  private vouch(name: string, identity: string): void {
    this.vouchers.set(name, { identity, until: this.now() + vouchedFor });
  }

  /** Good for one use, and for a repetition while its answer may have got lost. */
  private redeem(name: string): string | undefined {
    const voucher = this.vouchers.get(name);
    if (!voucher || voucher.until <= this.now()) return undefined;
    voucher.until = Math.min(voucher.until, this.now() + repeatableFor);
    return voucher.identity;
  }
}
