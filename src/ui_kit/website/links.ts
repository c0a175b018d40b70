import { externalSites, trustedDomains, uploadDomains } from '@/app/addresses';
import { outsideApps } from '@/device/outsideApps';

const isOnDomain = (address: string, domains: readonly string[]) => {
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  return domains.some((domain) => `.${host}`.endsWith(`.${domain}`));
};

/**
 * Whether the app may show a page. Files that users have uploaded aren't trusted, although they are on our domains.
 */
export const isTrusted = (address: string): boolean =>
  /^https?:/i.test(address) && isOnDomain(address, trustedDomains) && !isOnDomain(address, uploadDomains);

/**
 * Whether a link in a web page opens in another app: app stores, WeChat and our own downloads. All other links don't
 * leave the app by themselves, because a page could use them to send out what the user has typed.
 */
export const isOutsideLink = (address: string): boolean =>
  /^(weixin|itms-apps):\/\//.test(address) ||
  isOnDomain(address, externalSites) ||
  (/downloadLink|\/download\/|\.apk$/.test(address) && isTrusted(address));

export function openExternalUrl(address: string): void {
  if (!outsideApps.open(address)) console.debug('No app on this phone can open', address);
}
