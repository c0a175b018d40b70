import { Emitter } from './Emitter';
import { isSimulatedMissing } from './simulation';
import { loginWithVendor, type VendorApp } from './vendorLogin';
import { inPhoneLanguage } from './vendorScreen';
import { shareWithVendor } from './vendorShare';

export interface QqLoginResponse {
  /** 0 for success, or an error code. */
  ret: number;
  /** Identifies the user's QQ account to this app. Missing if the user has declined. */
  openid?: string;
}

export interface QqSdk {
  setIsPermissionGranted(granted: boolean): Promise<void>;
  registerApp(app: VendorApp): Promise<void>;
  isQQInstalled(): Promise<boolean>;
  /** Opens QQ. The response arrives later, in `onLoginResponse`. */
  login(request: { scope: string; qrcode: boolean }): Promise<void>;
  onLoginResponse(listener: (response: QqLoginResponse) => void): () => void;
  /** Opens QQ, where the user chooses who gets the link. */
  shareWebPage(page: QqPage): Promise<void>;
}

/** A link with its title, summary and picture, to share with a friend or on the user's Qzone. */
export interface QqPage {
  url: string;
  title: string;
  summary: string;
  image: string;
  scene: 'chat' | 'qzone';
  appName: string;
}

const qq = { company: 'QQ', colour: '#1d9bf0', icon: 'svgs/login_by_qq.svg' };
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
    void loginWithVendor<{ openid: string }>('qq', qq, this.getInstallationId).then((proof) => {
      if (proof) this.responses.emit({ ret: 0, openid: proof.openid });
      else this.responses.emit({ ret: USER_DENIED });
    });
  }

  onLoginResponse(listener: (response: QqLoginResponse) => void): () => void {
    return this.responses.listen(listener);
  }

  async shareWebPage({ title, summary, scene }: QqPage): Promise<void> {
    const question =
      scene === 'chat'
        ? inPhoneLanguage('发送给好友', 'Send to a friend')
        : inPhoneLanguage('分享到QQ空间', 'Share on Qzone');
    await shareWithVendor(qq, question, `${title} ${summary}`);
  }
}
