import { askStandIn } from './standIn';
import { askForConsent, type Consent } from './vendorScreen';

/** An app as its vendors know it. */
export interface VendorApp {
  appId: string;
  /** Where the vendor's app returns to. */
  universalLink: string;
}

/** Lets the phone's owner log in at WeChat or QQ. Undefined: the user declined, or no answer came. */
export async function loginAtVendor<Proof>(
  sdk: 'wechat' | 'qq',
  consent: Consent,
  owner: () => Promise<string>,
): Promise<Proof | undefined> {
  const identify = async () => askStandIn<Proof>(sdk, { account: await owner() });
  return askForConsent(consent, identify).catch(() => undefined);
}
