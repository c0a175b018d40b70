import { Answers, isMissing } from './standIn';
import { loginAtVendor, type VendorApp } from './vendorLogin';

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
}
