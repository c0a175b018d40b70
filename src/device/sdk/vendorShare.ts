import { askForConsent, say, type VendorLook } from './vendorScreen';

/** Lets the phone's owner send a link at WeChat or QQ. Neither tells whether he did. */
export async function shareAtVendor(vendor: VendorLook, question: string, detail: string): Promise<void> {
  const answers = { yes: say('发送', 'Send'), no: say('取消', 'Cancel') };
  await askForConsent({ ...vendor, question, detail, ...answers }, async () => true);
}

/** Something that runs within another company's app. All that can be done here is to leave it. */
export async function showAtVendor(vendor: VendorLook, question: string, detail: string): Promise<void> {
  const answers = { yes: say('打开', 'Open'), no: say('返回 Quon', 'Back to Quon') };
  await askForConsent({ ...vendor, question, detail, ...answers }, async () => true);
}
