import type { VendorApp } from './vendorLogin';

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
