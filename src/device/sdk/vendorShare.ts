import { askForConsent, say, type VendorLook } from './vendorScreen';

/** Lets the user share a link with WeChat or QQ. Neither of them reports whether the user did. */
export async function shareAtVendor(vendor: VendorLook, question: string, detail: string): Promise<void> {
  const answers = { yes: say('发送', 'Send'), no: say('取消', 'Cancel') };
  await askForConsent({ ...vendor, question, detail, ...answers }, async () => true);
}

/** A placeholder for a screen within another company's app. The user can only return from it. */
export async function showAtVendor(vendor: VendorLook, question: string, detail: string): Promise<void> {
  const answers = { yes: say('打开', 'Open'), no: say('返回 Quon', 'Back to Quon') };
  await askForConsent({ ...vendor, question, detail, ...answers }, async () => true);
}
