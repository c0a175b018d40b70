import type { IncomingMessage } from 'node:http';

/**
 * Whether a request comes from the app as this host serves it, and not from some other page in the same
 * browser. Every name under localhost is the app too, with an origin and so a phone of its own: the second
 * account of one machine lives at http://phone2.localhost:PORT.
 */
export function isFromApp(request: IncomingMessage, ownAddress: string): boolean {
  const { host = '', origin, 'sec-fetch-site': site, 'sec-fetch-mode': mode } = request.headers;
  const [, name = '', port = '80'] = host.match(/^\[?(.+?)\]?(?::(\d+))?$/) ?? [];
  const isOwnHost = name === ownAddress || name === 'localhost' || name.endsWith('.localhost');
  const isOwnOrigin = origin === undefined || origin === `http://${host}`;
  // Pictures and links of other pages come without an origin; only a link may open the app.
  const isOwnPage = !site || site === 'same-origin' || site === 'none' || mode === 'navigate';
  return isOwnHost && Number(port) === request.socket.localPort && isOwnOrigin && isOwnPage;
}
