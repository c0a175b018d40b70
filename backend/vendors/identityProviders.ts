import { randomUUID } from 'node:crypto';
import { ConnectChannel } from '@/api/schema/gen/user/v1/user_pb';
import { type Clock, MINUTE } from '../clock';
import { REPEAT_PERIOD_MS } from './smsCodes';

const PROOF_VALIDITY_MS = 10 * MINUTE;

/**
 * The simulated login servers of WeChat, QQ and the phone's carrier. A user who logs in there gets a proof
 * that is valid for a few minutes. Knowing somebody's open id or phone number isn't enough to log in.
 */
export class IdentityProviders {
  private readonly proofs = new Map<string, { identity: string; until: number }>();

  constructor(private readonly now: Clock) {}

  /** Returns a code to the app. Only the gateway can exchange the code for the open id. */
  loginWithWechat(account: string): { code: string } {
    const code = randomUUID();
    this.addProof(`code ${code}`, `wechat-${account}`);
    return { code };
  }

  wechatIdentity(code: string): string | undefined {
    const openId = this.redeem(`code ${code}`);
    if (openId) this.addProof(`${ConnectChannel.WECHAT} ${openId}`, openId);
    return openId;
  }

  /** QQ returns the user's open id directly, whereas WeChat returns a code for it. */
  loginWithQq(account: string): { openid: string } {
    const openid = `qq-${account}`;
    this.addProof(`${ConnectChannel.QQ} ${openid}`, openid);
    return { openid };
  }

  /** Whether the owner of this open id has just logged in with WeChat or QQ. */
  confirms(channel: ConnectChannel, openId: string): boolean {
    return (this.proofs.get(`${channel} ${openId}`)?.until ?? 0) > this.now();
  }

  loginWithCarrier(phone: string): { token: string; opToken: string; operator: string } {
    const token = randomUUID();
    this.addProof(`carrier ${token}`, phone);
    return { token, opToken: randomUUID(), operator: 'CMCC' };
  }

  carrierNumber(token: string): string | undefined {
    return this.redeem(`carrier ${token}`);
  }

  private addProof(key: string, identity: string): void {
    this.proofs.set(key, { identity, until: this.now() + PROOF_VALIDITY_MS });
  }

  /**
   * Redeems a one-time code. The app can repeat the request for a short time, because the response can get
   * lost.
   */
  private redeem(key: string): string | undefined {
    const proof = this.proofs.get(key);
    if (!proof || proof.until <= this.now()) return undefined;
    proof.until = Math.min(proof.until, this.now() + REPEAT_PERIOD_MS);
    return proof.identity;
  }
}
