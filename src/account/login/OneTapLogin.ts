import { UserLogin } from '@/api/client/user';
import type { Disposer } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import type { CarrierEvent, CarrierProof } from '@/device/sdk/carrier';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { type LoginServices, routeByUserStatus } from '../routeByUserStatus';
import { vendorKeys } from '../vendorSdks';
import { authPageLayout } from './authPageLayout';

const PRE_VERIFY_SECONDS = 4;
/** The SDK reports this tag when the user taps the control for using another phone number. */
const OTHER_NUMBER_TAG = 103;

/**
 * Logs in with the phone number of the SIM card, which the mobile carrier confirms. If the carrier can't
 * confirm the number, or the user prefers another one, the page for SMS codes opens.
 */
export class OneTapLogin {
  private readonly sdk;
  private readonly action: BlockingAction;

  constructor(private readonly services: LoginServices & Pick<Services, 'device' | 'reportError'>) {
    this.sdk = services.device.carrierLogin;
    this.action = new BlockingAction(services.reportError);
  }

  ready(): Disposer {
    this.prepareOneTapLogin();
    return this.sdk.onEvent((event) => this.onOneTapLoginResult(event));
  }

  startOneTapLogin(): void {
    this.sdk.autoFinishOAuthPage({ autoFinish: true });
    const layout = authPageLayout();
    this.sdk.setAndroidLandscapeLayout(layout);
    this.sdk.setAndroidPortraitLayout(layout);
    this.sdk.verify();
  }

  /** Lets the SDK fetch the phone number while the user reads the login page. */
  private prepareOneTapLogin(): void {
    const { carrierAppKey: appKey, carrierAppSecret: appSecret } = vendorKeys;
    this.sdk.register({ appKey, appSecret });
    this.sdk.uploadPrivacyStatus({ status: true });
    this.sdk.preVerify({ timeout: PRE_VERIFY_SECONDS });
  }

  private onOneTapLoginResult({ ret, err, customViewClick, tag }: CarrierEvent): void {
    if (typeof ret === 'object') {
      void this.logIn(ret);
      return;
    }
    // The SDK's page has its own control for another number, and one that the app has added. The SDK doesn't
    // close the page after a tap on the added control.
    const hasTappedAddedControl = customViewClick !== undefined && tag === OTHER_NUMBER_TAG;
    if (hasTappedAddedControl) this.sdk.finishLoginVC({ flag: true });
    const hasTappedSdkControl = ret?.includes('onOtherLogin') ?? false;
    const hasFailed = ret === undefined && err !== undefined;
    if (hasTappedAddedControl || hasTappedSdkControl || hasFailed) openNamedRoute('/login_login_mobile');
  }

  private async logIn({ token, opToken, operator }: CarrierProof): Promise<void> {
    if (!token || !opToken || !operator) return;
    await this.action.run(async () => {
      const reply = await UserLogin.loginBySec({ token, opToken, operator });
      await routeByUserStatus(this.services, { kind: 'oneTap', reply });
      await this.sdk.hideLoading();
    });
  }
}
