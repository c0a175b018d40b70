import { Answers, isMissing } from './standIn';
import { loginAtVendor, type VendorApp } from './vendorLogin';
import { type Payment, payAtVendor } from './vendorPay';
import { say } from './vendorScreen';
import { shareAtVendor, showAtVendor } from './vendorShare';

export interface WeChatAuthResponse {
  errCode: number;
  /** Lets the back end ask WeChat who the user is, once. Missing unless the user agreed. */
  code?: string;
}

/** An order as the back end has made it out with WeChat. */
export interface WeChatOrder {
  appId: string;
  partnerId: string;
  prepayId: string;
  packageValue: string;
  nonceStr: string;
  timeStamp: number;
  sign: string;
}

/** A link with the picture and the words that stand beside it, for a friend or for all of them. */
export interface WeChatPage {
  url: string;
  title: string;
  description: string;
  thumbnail?: Blob;
  scene: 'chat' | 'moments';
}

export interface WeChatSdk {
  registerApp(app: VendorApp): Promise<void>;
  isWeChatInstalled(): Promise<boolean>;
  /** Brings up WeChat. Its answer reaches the listeners, later. */
  sendAuth(request: { scope: string; state: string; nonAutomatic: boolean }): Promise<void>;
  /** Returns the way to stop listening. */
  onAuthResponse(listener: (response: WeChatAuthResponse) => void): () => void;
  /** Brings up WeChat, where the user says who gets a link. */
  shareWebPage(page: WeChatPage): Promise<void>;
  /** Brings up WeChat with another company's pages in it. False when WeChat doesn't take them. */
  launchMiniProgram(program: { userName: string; path: string }): Promise<boolean>;
  /** Brings up WeChat, and answers once the user has left it: with 0 when he has paid, -2 when he didn't want to. */
  pay(order: WeChatOrder): Promise<{ errCode: number }>;
  /** Whenever the user opens the app from a message in WeChat: what the message wants it to show. */
  onLaunchMessage(listener: (extMsg: string) => void): void;
}

const weChat = { company: say('微信', 'WeChat'), colour: '#07c160', icon: 'svgs/login_by_wechat.svg' };
const USER_DENIED = -4;
const paymentCodes: Record<Payment, number> = { paid: 0, cancelled: -2, failed: -1 };

export class StandInWeChat implements WeChatSdk {
  private readonly responses = new Answers<WeChatAuthResponse>();

  constructor(private readonly owner: () => Promise<string>) {}

  async registerApp(): Promise<void> {}

  async isWeChatInstalled(): Promise<boolean> {
    return !isMissing('wechat');
  }

  async sendAuth(): Promise<void> {
    loginAtVendor<{ code: string }>('wechat', weChat, this.owner).then((proof) =>
      this.responses.tell({ errCode: proof ? 0 : USER_DENIED, ...proof }),
    );
  }

  onAuthResponse(listener: (response: WeChatAuthResponse) => void): () => void {
    return this.responses.listen(listener);
  }

  async shareWebPage({ title, description, scene }: WeChatPage): Promise<void> {
    const to =
      scene === 'chat' ? say('发送给朋友', 'Send to a friend') : say('分享到朋友圈', 'Share on Moments');
    await shareAtVendor(weChat, to, `${title} ${description}`);
  }

  async launchMiniProgram({ userName, path }: { userName: string; path: string }): Promise<boolean> {
    if (!userName) return false;
    void showAtVendor(weChat, say('小程序', 'Mini program'), `${userName} · ${path}`);
    return true;
  }

  async pay({ prepayId }: WeChatOrder): Promise<{ errCode: number }> {
    return { errCode: paymentCodes[await payAtVendor(weChat, { prepayId })] };
  }

  /** To see it: http://localhost:8080/?extMsg=user?id=5 opens the app as such a message does. */
  onLaunchMessage(listener: (extMsg: string) => void): void {
    const address = new URL(location.href);
    const message = address.searchParams.get('extMsg');
    if (!message) return;
    // A reload doesn't open it again.
    address.searchParams.delete('extMsg');
    history.replaceState(history.state, '', address);
    listener(message);
  }
}
