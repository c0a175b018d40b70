import { mediaHosts } from '@/app/addresses';

/**
 * Returns the key under which a downloaded image is cached: its path and the requested size. The key leaves
 * out the URL's signature, which changes with every response, and its host, which changes when the image is
 * approved.
 */
export function imageCacheKeyFromUrl(url: string): string | undefined {
  if (!URL.canParse(url)) return url || undefined;
  const { origin, pathname, searchParams } = new URL(url);
  if (pathname.endsWith('/')) return undefined;
  // Chat images get a prefix, so that they can't replace another image with the same path in the cache.
  const prefix = origin === mediaHosts.chat ? 'chat' : '';
  const size = searchParams.get('x-oss-process');
  return size ? `${prefix}${pathname}?${size}` : prefix + pathname;
}
