import type { IncomingMessage } from 'node:http';

/**
 * Whether a request comes from the app and not from another website in the same browser. All subdomains of
 * localhost belong to the app. Each has its own storage, so that http://phone2.localhost:PORT can be used as
 * a second phone with another account.
 */
export function isFromApp(request: IncomingMessage, ownAddress: string): boolean {
  const { host = '', origin, 'sec-fetch-site': site, 'sec-fetch-mode': mode } = request.headers;
  const [, name = '', port = '80'] = host.match(/^\[?(.+?)\]?(?::(\d+))?$/) ?? [];
  const isOwnHost = name === ownAddress || name === 'localhost' || name.endsWith('.localhost');
  const isOwnOrigin = origin === undefined || origin === `http://${host}`;
  // Other websites may link to the app, but not load its files. Browsers send no Origin header with such
  // requests, so this checks the Sec-Fetch headers.
  const isOwnPage = !site || site === 'same-origin' || site === 'none' || mode === 'navigate';
  return isOwnHost && Number(port) === request.socket.localPort && isOwnOrigin && isOwnPage;
}
