/** Converts a gateway's address to `host:port`. Returns '' if the protocol isn't TCP. */
export function validateImTcpAddress(text: string): string {
  const address = text.trim();
  if (!address.includes('://')) return address;
  if (!URL.canParse(address)) return '';
  const url = new URL(address);
  return url.protocol === 'tcp:' ? url.host : '';
}

/** Splits `host:port`. An IPv6 host must be in brackets, as in `[::1]:5100`. */
export function splitAddress(address: string): { host: string; port: number } {
  const [, bracketed, plain, port] = /^(?:\[(.+)\]|(.+)):(\d+)$/.exec(address) ?? [];
  const host = bracketed ?? plain;
  if (!host) throw new Error('Invalid TCP address');
  return { host, port: Number(port) };
}
