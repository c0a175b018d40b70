import { outsideSites, trustedDomains, uploadDomains } from '@/app/addresses';
import { outsideApps } from '@/device/outsideApps';

/** Only pages of these sites are shown inside the app. */
export function isTrusted(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  const isWithin = (domain: string) => `.${hostname}`.endsWith(`.${domain}`);
  return /^https?:$/.test(protocol) && trustedDomains.some(isWithin) && !uploadDomains.some(isWithin);
}

/** Stores, WeChat and downloads are the business of other apps. */
export function isOutsideLink(address: string): boolean {
  return (
    /^weixin:\/\/|itms-apps:\/\/|downloadLink|\/download\/|\.apk$/.test(address) ||
    outsideSites.some((site) => address.includes(site))
  );
}

export function openExternalUrl(address: string): void {
  if (!outsideApps.open(address)) console.debug('Nothing on this phone opens', address);
}
