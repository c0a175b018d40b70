/** What the back end gave as host:port; empty when it isn't the address of a TCP server. */
export function validateImTcpAddress(text: string): string {
  const address = text.trim();
  if (!address.includes('://')) return address;
  if (!URL.canParse(address)) return '';
  const url = new URL(address);
  return url.protocol === 'tcp:' ? url.host : '';
}

/** The host and port to connect to. An IPv6 host stands in brackets. */
export function splitAddress(address: string): { host: string; port: number } {
  const [, bracketed, plain, port] = /^(?:\[(.+)\]|(.+)):(\d+)$/.exec(address) ?? [];
  const host = bracketed ?? plain;
  if (!host) throw new Error('Invalid TCP address');
  return { host, port: Number(port) };
}
