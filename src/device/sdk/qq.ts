import { Emitter } from './Emitter';
import { isMissing } from './simulation';
import { loginAtVendor, type VendorApp } from './vendorLogin';
import { say } from './vendorScreen';
import { shareAtVendor } from './vendorShare';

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
  /** Returns a disposer. */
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
    return !isMissing('qq');
  }

  async login(): Promise<void> {
    loginAtVendor<{ openid: string }>('qq', qq, this.getInstallationId).then((proof) =>
      this.responses.emit({ ret: proof ? 0 : USER_DENIED, ...proof }),
    );
  }

  onLoginResponse(listener: (response: QqLoginResponse) => void): () => void {
    return this.responses.listen(listener);
  }

  async shareWebPage({ title, summary, scene }: QqPage): Promise<void> {
    const to =
      scene === 'chat' ? say('发送给好友', 'Send to a friend') : say('分享到QQ空间', 'Share on Qzone');
    await shareAtVendor(qq, to, `${title} ${summary}`);
  }
}
