import type { VendorApp } from './vendorLogin';

export interface WeChatAuthResponse {
  errCode: number;
  /**
   * The back end exchanges this one-time code for the user's WeChat account. Missing if the user has
   * declined.
   */
  code?: string;
}

/** An order that the back end has created at WeChat. */
export interface WeChatOrder {
  appId: string;
  partnerId: string;
  prepayId: string;
  packageValue: string;
  nonceStr: string;
  timeStamp: number;
  sign: string;
}

/** A link with its title, description and thumbnail, to share with a friend or on the user's Moments. */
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
  /** Opens WeChat. The response arrives later, in `onAuthResponse`. */
  sendAuth(request: { scope: string; state: string; nonAutomatic: boolean }): Promise<void>;
  onAuthResponse(listener: (response: WeChatAuthResponse) => void): () => void;
  /** Opens WeChat, where the user chooses who gets the link. */
  shareWebPage(page: WeChatPage): Promise<void>;
  /** Opens a third-party mini program in WeChat. Resolves to false if WeChat refuses it. */
  launchMiniProgram(program: { userName: string; path: string }): Promise<boolean>;
  /** Opens WeChat. Resolves when the user returns, with the code 0 for paid or -2 for canceled. */
  pay(order: WeChatOrder): Promise<{ errCode: number }>;
  /** Calls `listener` when a message in WeChat opens the app. `extMsg` says what to show. */
  onLaunchMessage(listener: (extMsg: string) => void): void;
}
