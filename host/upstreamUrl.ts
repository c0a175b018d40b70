import { authority, type Settings } from './settings';

/**
 * Converts one of the product's URLs to the URL from which the host fetches it: either the same URL, or its
 * counterpart on the simulated server. Returns undefined for URLs outside the product's domains.
 */
export function upstreamUrl(text: string, { domains, store }: Settings): URL | undefined {
  const address = URL.canParse(text) ? new URL(text) : undefined;
  const domain = domains.find((name) => `.${address?.hostname}`.endsWith(`.${name}`));
  if (!address || !domain || address.protocol !== 'https:' || address.port) return undefined;
  if (!store) return address;
  const name = address.hostname.slice(0, -domain.length - 1) || 'www';
  return new URL(`http://${authority(store)}/${name}${address.pathname}${address.search}`);
}
