/*
 * Plays through one-tap login without a carrier. `setAndroidPortraitLayout` must run first,
 * because `verify` draws its page from the stored layout. `verify` resolves at once, and the
 * outcome reaches the listeners of `onEvent` later, through the emitter.
 */
import type { AuthPageLayout, CarrierEvent, CarrierLoginSdk } from './carrier';
import { type AuthPage, drawCarrierPage } from './carrierPage';
import { Emitter } from './Emitter';
import { callSimulatedServer, isSimulatedMissing } from './simulation';
import { showVendorScreen } from './vendorScreen';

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
    // The `catch` comes before the `then`, so a failure in `showAuthPage` also reaches the
    // listeners, as an `err` event. An error thrown by a listener isn't turned into a second
    // event.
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
    // Without a stored layout there is nothing to draw, so this case gets the same error as a
    // missing SIM card.
    if (isSimulatedMissing('sim') || !pageLayout) return { err: noSim };
    const phone = phoneNumberFor(await this.getInstallationId());
    const ret = await showVendorScreen<CarrierEvent['ret']>((close) =>
      drawCarrierPage(pageLayout, phone, (choice) => {
        if (choice === 'login') close(callSimulatedServer('carrier', { phone }));
        else if (choice === 'otherNumber') close('onOtherLogin');
        else close();
      }),
    );
    // Closing the page without a value means that the user canceled.
    return { ret: ret ?? 'onUserCanceled' };
  }
}

/**
 * The id must end in hexadecimal digits. "ffffffff" is 4294967295, the remainder is 294967295, and
 * the number becomes 13294967295. Padding keeps 11 digits: "0000002a" gives 13000000042.
 */
const phoneNumberFor = (installationId: string) =>
  `13${String(Number.parseInt(installationId.slice(-8), 16) % 1e9).padStart(9, '0')}`;
