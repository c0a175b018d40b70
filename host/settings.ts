/**
 * The host's settings. Each is an environment variable:
 *
 *   QUON_ADDRESS  address to listen on, where the app can also be opened                   127.0.0.1
 *   QUON_PORT     port of the app                                                         8080
 *   QUON_GATEWAY  gRPC gateway                                                            127.0.0.1:9090
 *   QUON_IM       instant-messaging server                                                127.0.0.1:5100
 *   QUON_DOMAINS  domains whose pictures, uploads, map tiles, place searches and pages
 *                 the app may request, separated by commas                                quon.test
 *   QUON_STORE    simulated server for all of these domains: https://NAME.quon.test/PATH is read
 *                 from http://QUON_STORE/NAME/PATH. "none" uses the real domains          127.0.0.1:9000
 *
 * The gateway and the IM server are set as HOST:PORT. Connections use TLS unless the server is on this machine;
 * tcp://HOST:PORT and tls://HOST:PORT override this.
 */
export interface Settings {
  address: string;
  port: number;
  gateway: Upstream;
  im: Upstream;
  domains: string[];
  store: Upstream | undefined;
}

export interface Upstream {
  host: string;
  port: number;
  tls: boolean;
}

export function readSettings(environment: NodeJS.ProcessEnv = process.env): Settings {
  const upstream = (name: string, fallback: string) => parseUpstream(name, environment[name] || fallback);
  return {
    address: environment.QUON_ADDRESS || '127.0.0.1',
    port: parsePort('QUON_PORT', environment.QUON_PORT || '8080'),
    gateway: upstream('QUON_GATEWAY', '127.0.0.1:9090'),
    im: upstream('QUON_IM', '127.0.0.1:5100'),
    domains: (environment.QUON_DOMAINS || 'quon.test').split(',').map((domain) => domain.trim()),
    store: environment.QUON_STORE === 'none' ? undefined : upstream('QUON_STORE', '127.0.0.1:9000'),
  };
}

function parseUpstream(name: string, text: string): Upstream {
  const match = text.match(/^(?:(tcp|tls):\/\/)?(?:\[([\da-f:]+)\]|([^\s:/]+)):(\d+)$/i);
  const host = match?.[2] ?? match?.[3];
  if (!match || !host) throw new Error(`${name} must be HOST:PORT, not "${text}"`);
  const tls = match[1] ? match[1].toLowerCase() === 'tls' : !isLoopback(host);
  return { host, port: parsePort(name, match[4]!), tls };
}

function parsePort(name: string, text: string): number {
  const port = Number(text);
  if (!/^\d+$/.test(text) || port > 65535) throw new Error(`${name} needs a port up to 65535, not "${text}"`);
  return port;
}

/** HOST:PORT, with brackets around IPv6 addresses. */
export const authority = ({ host, port }: Upstream) => `${host.includes(':') ? `[${host}]` : host}:${port}`;

const isLoopback = (host: string) => host === 'localhost' || host === '::1' || /^127(\.\d+){3}$/.test(host);
