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
  // Images in chats have a prefix, so that nobody can replace another user's image by sending a file with the
  // same path.
  const prefix = origin === mediaHosts.chat ? 'chat' : '';
  const size = searchParams.get('x-oss-process');
  return size ? `${prefix}${pathname}?${size}` : prefix + pathname;
}
