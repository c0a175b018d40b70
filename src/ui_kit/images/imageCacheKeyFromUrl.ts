/**
 * The name under which a downloaded picture is kept: that of its file and, if any, of the size it was asked in.
 * Host, signature and expiry change with every visit and stay out of it.
 */
export function imageCacheKeyFromUrl(address: string): string | undefined {
  if (address === '') return undefined;
  const underscored = (text: string) => text.replaceAll('/', '_');
  if (!URL.canParse(address)) return underscored(address);
  const { pathname, searchParams } = new URL(address);
  const file = pathname.split('/').at(-1);
  if (!file) return undefined;
  const processing = searchParams.get('x-oss-process');
  return processing ? `${file}_x-oss-process=${underscored(processing)}` : file;
}
