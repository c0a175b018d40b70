import { type AuthPage, drawCarrierPage } from './carrierPage';
import { Emitter } from './Emitter';
import { callSimulatedServer, isSimulatedMissing } from './simulation';
import { showVendorScreen } from './vendorScreen';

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

const noSim = { message: 'No SIM card' };

/**
 * Simulates the SDK for one-tap login. The phone number depends on the installation id, so that it is the
 * same at each login.
 */
export class SimulatedCarrierLogin implements CarrierLoginSdk {
  private readonly events = new Emitter<CarrierEvent>();
  private pageLayout: AuthPage | undefined;

  constructor(private readonly getInstallationId: () => Promise<string>) {}

  async register(): Promise<void> {}

  async uploadPrivacyStatus(): Promise<void> {}

  async preVerify() {
    return isSimulatedMissing('sim') ? { err: noSim } : { ret: {} };
  }

  async setAndroidLandscapeLayout(): Promise<void> {}

  async setAndroidPortraitLayout({ androidPortraitConfig }: AuthPageLayout): Promise<void> {
    this.pageLayout = androidPortraitConfig;
  }

  async autoFinishOAuthPage(): Promise<void> {}

  async verify(): Promise<void> {
    void this.showAuthPage()
      .catch((error): CarrierEvent => ({ err: { message: String(error) } }))
      .then((event) => this.events.emit(event));
  }

  async finishLoginVC(): Promise<void> {}

  async hideLoading(): Promise<void> {}

  onEvent(listener: (event: CarrierEvent) => void): () => void {
    return this.events.listen(listener);
  }

  private async showAuthPage(): Promise<CarrierEvent> {
    const { pageLayout } = this;
    if (isSimulatedMissing('sim') || !pageLayout) return { err: noSim };
    const phone = phoneNumberFor(await this.getInstallationId());
    const ret = await showVendorScreen<CarrierEvent['ret']>((close) =>
      drawCarrierPage(pageLayout, phone, (choice) => {
        if (choice === 'login') close(callSimulatedServer('carrier', { phone }));
        else if (choice === 'otherNumber') close('onOtherLogin');
        else close();
      }),
    );
    return { ret: ret ?? 'onUserCanceled' };
  }
}

const phoneNumberFor = (installationId: string) =>
  `13${String(Number.parseInt(installationId.slice(-8), 16) % 1e9).padStart(9, '0')}`;
