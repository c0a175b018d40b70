import { inPhoneLanguage, showConsentScreen, type VendorBrand } from './vendorScreen';

/** Lets the user share a link with WeChat or QQ. These apps don't report whether the user has shared it. */
export async function shareWithVendor(vendor: VendorBrand, question: string, detail: string): Promise<void> {
  await showConsentScreen({
    ...vendor,
    question,
    detail,
    acceptLabel: inPhoneLanguage('发送', 'Send'),
    declineLabel: inPhoneLanguage('取消', 'Cancel'),
    onAccept: async () => {},
  });
}

/** Shows a placeholder for a screen of a third-party app. Its buttons only lead back to this app. */
export async function showVendorPlaceholder(
  vendor: VendorBrand,
  question: string,
  detail: string,
): Promise<void> {
  await showConsentScreen({
    ...vendor,
    question,
    detail,
    acceptLabel: inPhoneLanguage('打开', 'Open'),
    declineLabel: inPhoneLanguage('返回 Quon', 'Back to Quon'),
    onAccept: async () => {},
  });
}
