import { callSimulatedServer } from './simulation';
import { inPhoneLanguage, showConsentScreen, type VendorBrand } from './vendorScreen';

/** The app's registration with a vendor, such as WeChat. */
export interface VendorApp {
  appId: string;
  /** The link that the vendor's app opens to return to this app. */
  universalLink: string;
}

/**
 * Lets the user log in with WeChat or QQ. Resolves to undefined if the user declines or the request fails.
 */
export async function loginWithVendor<Proof>(
  sdk: 'wechat' | 'qq',
  vendor: VendorBrand,
  getInstallationId: () => Promise<string>,
): Promise<Proof | undefined> {
  return showConsentScreen({
    ...vendor,
    question: inPhoneLanguage('Quon 申请使用', 'Quon would like to use'),
    detail: inPhoneLanguage(`你的${vendor.company}昵称和头像`, `Your ${vendor.company} name and picture`),
    acceptLabel: inPhoneLanguage('允许', 'Allow'),
    declineLabel: inPhoneLanguage('拒绝', 'Deny'),
    onAccept: async () => callSimulatedServer<Proof>(sdk, { account: await getInstallationId() }),
  }).catch(() => undefined);
}
