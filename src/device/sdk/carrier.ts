import type { AuthPage } from './carrierPage';

/** Proves to the back end that the carrier has confirmed the phone number. */
export interface CarrierProof {
  token: string;
  opToken: string;
  operator: string;
}

export interface CarrierEvent {
  /**
   * The carrier's proof of the phone number. If the user declines, this is "onOtherLogin" (use another phone
   * number) or "onUserCanceled".
   */
  ret?: string | CarrierProof;
  err?: { message: string };
  /** Set when the user taps a control that the app has added to the page. */
  customViewClick?: string;
  tag?: number;
}

export interface AuthPageLayout {
  iOSConfig: { manualDismiss: boolean };
  androidPortraitConfig: AuthPage;
  androidLandscapeConfig: object;
}

/**
 * The SDK for one-tap login. The mobile carrier confirms the phone number, so that the user doesn't have to
 * type it.
 */
export interface CarrierLoginSdk {
  register(keys: { appKey: string; appSecret: string }): Promise<void>;
  uploadPrivacyStatus(consent: { status: boolean }): Promise<void>;
  /** Fetches the phone number in advance. `timeout` is in seconds. */
  preVerify(options: { timeout: number }): Promise<{ ret?: object; err?: { message: string } }>;
  setAndroidLandscapeLayout(layout: AuthPageLayout): Promise<void>;
  setAndroidPortraitLayout(layout: AuthPageLayout): Promise<void>;
  autoFinishOAuthPage(options: { autoFinish: boolean }): Promise<void>;
  /** Opens the SDK's login page. The result arrives as an event. */
  verify(): Promise<void>;
  finishLoginVC(options: { flag: boolean }): Promise<void>;
  hideLoading(): Promise<void>;
  onEvent(listener: (event: CarrierEvent) => void): () => void;
}
