/*
 * Stands in for the QQ SDK with login and sharing screens drawn by the shared vendor helpers.
 * `login` resolves before the user has decided, and its result goes through the emitter to those
 * who called `onLoginResponse` beforehand.
 */
import { Emitter } from './Emitter';
import type { QqLoginResponse, QqPage, QqSdk } from './qq';
import { isSimulatedMissing } from './simulation';
import { loginWithVendor } from './vendorLogin';
import { inPhoneLanguage } from './vendorScreen';
import { shareWithVendor } from './vendorShare';

const qq = { company: 'QQ', color: '#1d9bf0', icon: 'svgs/login_by_qq.svg' };
const USER_DENIED = -1;

export class SimulatedQq implements QqSdk {
  private readonly responses = new Emitter<QqLoginResponse>();

  constructor(private readonly getInstallationId: () => Promise<string>) {}

  async setIsPermissionGranted(): Promise<void> {}

  async registerApp(): Promise<void> {}

  async isQQInstalled(): Promise<boolean> {
    return !isSimulatedMissing('qq');
  }

  async login(): Promise<void> {
    // Not awaited, so that the caller gets the answer only as a response event. A missing proof
    // counts as a refusal and is sent as `ret` -1, without an `openid`.
    void loginWithVendor<{ openid: string }>('qq', qq, this.getInstallationId).then((proof) => {
      if (proof) this.responses.emit({ ret: 0, openid: proof.openid });
      else this.responses.emit({ ret: USER_DENIED });
    });
  }

  onLoginResponse(listener: (response: QqLoginResponse) => void): () => void {
    return this.responses.listen(listener);
  }

  async shareWebPage({ title, summary, scene }: QqPage): Promise<void> {
    // Any scene other than "chat" is treated as sharing on Qzone.
    const question =
      scene === 'chat'
        ? inPhoneLanguage('发送给好友', 'Send to a friend')
        : inPhoneLanguage('分享到QQ空间', 'Share on Qzone');
    await shareWithVendor(qq, question, `${title} ${summary}`);
  }
}
