import { type AuthPage, drawCarrierPage } from './carrierPage';
import { Answers, askStandIn, isMissing } from './standIn';
import { showVendorScreen } from './vendorScreen';

/** What the SDK tells while its page is open. */
export interface CarrierEvent {
  /** The carrier's proof of the number, or the name of what the user did instead. */
  ret?: string | { token: string; opToken: string; operator: string };
  err?: { message: string };
  /** A tap on a control that the app added to the page. */
  customViewClick?: string;
  tag?: number;
}

export interface AuthPageLayout {
  iOSConfig: { manualDismiss: boolean };
  androidPortraitConfig: AuthPage;
  androidLandscapeConfig: object;
}

/** The SDK that has the mobile carrier vouch for the phone's number, so that nobody needs to type it. */
export interface CarrierLoginSdk {
  register(keys: { appKey: string; appSecret: string }): Promise<void>;
  uploadPrivacyStatus(consent: { status: boolean }): Promise<void>;
  /** Fetches the number in advance. The time is in seconds. */
  preVerify(options: { timeout: number }): Promise<{ ret?: object; err?: { message: string } }>;
  setAndroidLandscapeLayout(layout: AuthPageLayout): Promise<void>;
  setAndroidPortraitLayout(layout: AuthPageLayout): Promise<void>;
  autoFinishOAuthPage(options: { autoFinish: boolean }): Promise<void>;
  /** Opens the SDK's page with the number. What comes of it reaches the listeners. */
  verify(): Promise<void>;
  finishLoginVC(options: { flag: boolean }): Promise<void>;
  hideLoading(): Promise<void>;
  /** Returns the way to stop listening. */
  onEvent(listener: (event: CarrierEvent) => void): () => void;
}

const noSim = { message: 'No SIM card' };

/** A carrier whose customer the phone's owner is, under a number that follows from the phone's name. */
export class StandInCarrierLogin implements CarrierLoginSdk {
  private readonly events = new Answers<CarrierEvent>();
  private page: AuthPage | undefined;

  constructor(private readonly owner: () => Promise<string>) {}

  async register(): Promise<void> {}

  async uploadPrivacyStatus(): Promise<void> {}

  async preVerify() {
    return isMissing('sim') ? { err: noSim } : { ret: {} };
  }

  async setAndroidLandscapeLayout(): Promise<void> {}

  async setAndroidPortraitLayout({ androidPortraitConfig }: AuthPageLayout): Promise<void> {
    this.page = androidPortraitConfig;
  }

  async autoFinishOAuthPage(): Promise<void> {}

  async verify(): Promise<void> {
    this.askUser()
      .catch((error) => ({ err: { message: String(error) } }))
      .then((event) => this.events.tell(event));
  }

  async finishLoginVC(): Promise<void> {}

  async hideLoading(): Promise<void> {}

  onEvent(listener: (event: CarrierEvent) => void): () => void {
    return this.events.listen(listener);
  }

  private async askUser(): Promise<CarrierEvent> {
    const { page } = this;
    if (isMissing('sim') || !page) return { err: noSim };
    const phone = numberOf(await this.owner());
    const ret = await showVendorScreen<CarrierEvent['ret']>((answer) =>
      drawCarrierPage(page, phone, (choice) => {
        if (choice === 'agree') answer(askStandIn('carrier', { phone }));
        else answer(choice === 'other' ? 'onOtherLogin' : undefined);
      }),
    );
    return { ret: ret ?? 'onUserCanceled' };
  }
}

const numberOf = (owner: string) =>
  `13${String(Number.parseInt(owner.slice(-8), 16) % 1e9).padStart(9, '0')}`;
