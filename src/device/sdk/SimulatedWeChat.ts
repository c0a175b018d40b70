/*
 * Stands in for the WeChat SDK: login, sharing, mini programs, payment and launch messages. Login
 * answers through the emitter, so a listener must be registered before `sendAuth`, while `pay`
 * returns its code directly.
 */
import { Emitter } from './Emitter';
import { isSimulatedMissing } from './simulation';
import { loginWithVendor } from './vendorLogin';
import { type Payment, payWithVendor } from './vendorPay';
import { inPhoneLanguage } from './vendorScreen';
import { shareWithVendor, showVendorPlaceholder } from './vendorShare';
import type { WeChatAuthResponse, WeChatOrder, WeChatPage, WeChatSdk } from './wechat';

/**
 * The company name is chosen once, when this module loads.
 */
const weChat = {
  company: inPhoneLanguage('微信', 'WeChat'),
  color: '#07c160',
  icon: 'svgs/login_by_wechat.svg',
};
const USER_DENIED = -4;
/**
 * The `Record` type makes the compiler demand a code for each payment outcome.
 */
const paymentCodes: Record<Payment, number> = { paid: 0, canceled: -2, failed: -1 };

export class SimulatedWeChat implements WeChatSdk {
  private readonly responses = new Emitter<WeChatAuthResponse>();

  constructor(private readonly getInstallationId: () => Promise<string>) {}

  async registerApp(): Promise<void> {}

  async isWeChatInstalled(): Promise<boolean> {
    return !isSimulatedMissing('wechat');
  }

  async sendAuth(): Promise<void> {
    // `sendAuth` doesn't wait for the user. A proof becomes `errCode` 0 with its code, and no
    // proof becomes -4.
    void loginWithVendor<{ code: string }>('wechat', weChat, this.getInstallationId).then((proof) => {
      if (proof) this.responses.emit({ errCode: 0, code: proof.code });
      else this.responses.emit({ errCode: USER_DENIED });
    });
  }

  onAuthResponse(listener: (response: WeChatAuthResponse) => void): () => void {
    return this.responses.listen(listener);
  }

  async shareWebPage({ title, description, scene }: WeChatPage): Promise<void> {
    const question =
      scene === 'chat'
        ? inPhoneLanguage('发送给朋友', 'Send to a friend')
        : inPhoneLanguage('分享到朋友圈', 'Share on Moments');
    await shareWithVendor(weChat, question, `${title} ${description}`);
  }

  async launchMiniProgram({ userName, path }: { userName: string; path: string }): Promise<boolean> {
    if (!userName) return false;
    // Not awaited: the result says that the mini program was launched, not that the user has left
    // it.
    void showVendorPlaceholder(weChat, inPhoneLanguage('小程序', 'Mini program'), `${userName} · ${path}`);
    return true;
  }

  async pay({ prepayId }: WeChatOrder): Promise<{ errCode: number }> {
    return { errCode: paymentCodes[await payWithVendor(weChat, { prepayId })] };
  }

  /** To simulate a message in WeChat that opens the app, load http://localhost:8080/?extMsg=user?id=5. */
  onLaunchMessage(listener: (extMsg: string) => void): void {
    // Only the first "=" separates name and value, so `?extMsg=user?id=5` yields "user?id=5". An
    // unescaped "&" would end the message.
    const url = new URL(location.href);
    const message = url.searchParams.get('extMsg');
    if (!message) return;
    // Remove the message from the URL, so that a reload doesn't open it again.
    url.searchParams.delete('extMsg');
    // Replaces the current history entry and keeps its state, so that going back works as before.
    // This happens before the listener runs, so the listener already sees the shortened URL.
    history.replaceState(history.state, '', url);
    listener(message);
  }
}
