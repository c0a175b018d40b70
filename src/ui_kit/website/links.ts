import { externalSites, trustedDomains, uploadDomains } from '@/app/addresses';
import { outsideApps } from '@/device/outsideApps';

const isWithin = (address: string, domains: readonly string[]) => {
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  return domains.some((domain) => `.${host}`.endsWith(`.${domain}`));
};

/** Only pages of these sites are shown inside the app. */
export const isTrusted = (address: string): boolean =>
  /^https?:/i.test(address) && isWithin(address, trustedDomains) && !isWithin(address, uploadDomains);

/**
 * Stores, WeChat and the product's downloads are the business of other apps. Any other address is only shown: with it,
 * a page could carry off what was typed there.
 */
export const isOutsideLink = (address: string): boolean =>
  /^(weixin|itms-apps):\/\//.test(address) ||
  isWithin(address, externalSites) ||
  (/downloadLink|\/download\/|\.apk$/.test(address) && isTrusted(address));

export function openExternalUrl(address: string): void {
  if (!outsideApps.open(address)) console.debug('Nothing on this phone opens', address);
}
