import { externalSites, trustedDomains, uploadDomains } from '@/app/addresses';
import { outsideApps } from '@/device/outsideApps';

/** Also true for subdomains. */
function isOnDomain(url: string, domains: readonly string[]): boolean {
  const host = URL.canParse(url) ? new URL(url).hostname : '';
  return domains.some((domain) => `.${host}`.endsWith(`.${domain}`));
}

/** Whether the app may show a page. Files that users have uploaded to our domains aren't trusted. */
export const isTrusted = (url: string): boolean =>
  /^https?:/i.test(url) && isOnDomain(url, trustedDomains) && !isOnDomain(url, uploadDomains);

/**
 * Whether a link in a web page opens in another app. This is the case for links to app stores, to WeChat and
 * to our own downloads.
 *
 * The app blocks all other links to untrusted sites, because a page could use them to leak what the user has
 * typed.
 */
export const isOutsideLink = (url: string): boolean =>
  /^(weixin|itms-apps):\/\//.test(url) ||
  isOnDomain(url, externalSites) ||
  (/downloadLink|\/download\/|\.apk$/.test(url) && isTrusted(url));

export function openExternalUrl(url: string): void {
  if (!outsideApps.open(url)) console.debug('No app on this phone can open', url);
}
