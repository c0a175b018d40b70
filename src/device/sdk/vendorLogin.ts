import { askStandIn } from './standIn';
import { askForConsent, say, type VendorLook } from './vendorScreen';

/** An app as its vendors know it. */
export interface VendorApp {
  appId: string;
  /** Where the vendor's app returns to. */
  universalLink: string;
}

/** Lets the phone's owner log in at WeChat or QQ. Undefined: the user declined, or no answer came. */
export async function loginAtVendor<Proof>(
  sdk: 'wechat' | 'qq',
  vendor: VendorLook,
  owner: () => Promise<string>,
): Promise<Proof | undefined> {
  const identify = async () => askStandIn<Proof>(sdk, { account: await owner() });
  const consent = {
    ...vendor,
    question: say('Quon 申请使用', 'Quon would like to use'),
    detail: say(`你的${vendor.company}昵称和头像`, `Your ${vendor.company} name and picture`),
    yes: say('允许', 'Allow'),
    no: say('拒绝', 'Reject'),
  };
  return askForConsent(consent, identify).catch(() => undefined);
}
