import { mediaHosts } from '@/app/addresses';

/**
 * The name under which a downloaded picture is kept: that of its file and, if any, of the size it was asked in. Signature
 * and expiry change with every visit and stay out of it, and so does the host, which is another one once a picture is
 * approved. Folders count, and whether it came in a chat: whoever uploads a file may call it as somebody else's is called.
 */
export function imageCacheKeyFromUrl(address: string): string | undefined {
  if (!URL.canParse(address)) return address || undefined;
  const { origin, pathname, searchParams } = new URL(address);
  if (pathname.endsWith('/')) return undefined;
  const processing = searchParams.get('x-oss-process');
  return `${origin === mediaHosts.chat ? 'chat' : ''}${pathname}${processing ? `?${processing}` : ''}`;
}
