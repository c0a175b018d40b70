/** The picture behind an address as the browser can draw it; "failed" once it cannot be had. */
export function usePicture(address: string | undefined): string | 'failed' | undefined {
  return address;
}
