import { mediaHosts } from '@/app/addresses';

/**
 * Returns the key under which a downloaded image is cached: its path and the requested size. The signature isn't part
 * of it, because it changes with every response, nor is the host, because it changes when an image is approved.
 * Images from chats have a prefix, so that nobody can replace another user's image by sending a file with the same
 * path.
 */
export function imageCacheKeyFromUrl(address: string): string | undefined {
  if (!URL.canParse(address)) return address || undefined;
  const { origin, pathname, searchParams } = new URL(address);
  if (pathname.endsWith('/')) return undefined;
  const processing = searchParams.get('x-oss-process');
  return `${origin === mediaHosts.chat ? 'chat' : ''}${pathname}${processing ? `?${processing}` : ''}`;
}
