import { Answers, isMissing } from './standIn';
import { loginAtVendor, type VendorApp } from './vendorLogin';
import { say } from './vendorScreen';
import { shareAtVendor } from './vendorShare';

export interface QqLoginResponse {
  /** 0, or what went wrong. */
  ret: number;
  /** Names the user's QQ account to this app. Missing unless the user agreed. */
  openid?: string;
}

export interface QqSdk {
  setIsPermissionGranted(granted: boolean): Promise<void>;
  registerApp(app: VendorApp): Promise<void>;
  isQQInstalled(): Promise<boolean>;
  /** Brings up QQ. Its answer reaches the listeners, later. */
  login(request: { scope: string; qrcode: boolean }): Promise<void>;
  /** Returns the way to stop listening. */
  onLoginResponse(listener: (response: QqLoginResponse) => void): () => void;
  /** Brings up QQ, where the user says who gets a link. */
  shareWebPage(page: QqPage): Promise<void>;
}

/** A link with the picture and the words that stand beside it, for a friend or for the user's own space. */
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

export class StandInQq implements QqSdk {
  private readonly responses = new Answers<QqLoginResponse>();

  constructor(private readonly owner: () => Promise<string>) {}

  async setIsPermissionGranted(): Promise<void> {}

  async registerApp(): Promise<void> {}

  async isQQInstalled(): Promise<boolean> {
    return !isMissing('qq');
  }

  async login(): Promise<void> {
    loginAtVendor<{ openid: string }>('qq', qq, this.owner).then((proof) =>
      this.responses.tell({ ret: proof ? 0 : USER_DENIED, ...proof }),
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
