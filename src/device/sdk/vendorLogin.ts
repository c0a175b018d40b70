import { callSimulatedServer } from './simulation';
import { askForConsent, say, type VendorLook } from './vendorScreen';

/** The app's registration with a vendor, such as WeChat. */
export interface VendorApp {
  appId: string;
  /** The link by which the vendor's app returns to this one. */
  universalLink: string;
}

/** Lets the user log in with WeChat or QQ. Resolves to undefined if the user declines or the request fails. */
export async function loginAtVendor<Proof>(
  sdk: 'wechat' | 'qq',
  vendor: VendorLook,
  getInstallationId: () => Promise<string>,
): Promise<Proof | undefined> {
  const identify = async () => callSimulatedServer<Proof>(sdk, { account: await getInstallationId() });
  const consent = {
    ...vendor,
    question: say('Quon 申请使用', 'Quon would like to use'),
    detail: say(`你的${vendor.company}昵称和头像`, `Your ${vendor.company} name and picture`),
    yes: say('允许', 'Allow'),
    no: say('拒绝', 'Deny'),
  };
  return askForConsent(consent, identify).catch(() => undefined);
}
