/**
 * Where the stand-in back end listens and keeps its data. Every setting is an environment variable:
 *
 *   QUON_GATEWAY  gRPC gateway, all twelve packages                              127.0.0.1:9090
 *   QUON_IM       instant-messaging server                                       127.0.0.1:5100
 *   QUON_STORE    object store, web pages, map tiles, place search, /control     127.0.0.1:9000
 *   QUON_DATA     folder of everything that outlives a restart                   ./data
 */
export interface Settings {
  gateway: Address;
  im: Address;
  store: Address;
  dataFolder: string;
}

export interface Address {
  host: string;
  port: number;
}

/**
 * The web addresses in the product's data keep their public form, https://NAME.quon.test/PATH. On one
 * machine all of them are served by the store, as http://QUON_STORE/NAME/PATH (query unchanged): whoever
 * fetches such an address (the host does it for the app) replaces its beginning and nothing else. "https://quon-im.oss.quon.test/a.jpg"
 * is thus read from "http://127.0.0.1:9000/quon-im.oss/a.jpg".
 */
export const webDomain = 'quon.test';

/** Addresses by purpose. Clients tell a picture under review from an approved one by its address alone. */
export const webAddress = {
  /** Pictures and videos that nobody has approved yet; readable only with a signature. */
  underReview: `https://oss.${webDomain}`,
  /** Approved pictures and videos, readable by everyone. */
  approved: `https://cdn.${webDomain}`,
  /** Media of chat messages; readable only with a signature. */
  chatMedia: `https://media.${webDomain}`,
  /** Terms, privacy policy, shared posts and the home page. */
  website: `https://www.${webDomain}`,
  /** Uploads go to https://BUCKET.oss.quon.test/KEY. */
  uploadEndpoint: `oss.${webDomain}`,
  tiles: `https://tiles.${webDomain}`,
  placeSearch: `https://search.${webDomain}`,
};

export const formatAddress = ({ host, port }: Address): string => `${host}:${port}`;

export function readSettings(environment: NodeJS.ProcessEnv = process.env): Settings {
  const address = (name: string, fallback: string) => parseAddress(name, environment[name] || fallback);
  return {
    gateway: address('QUON_GATEWAY', '127.0.0.1:9090'),
    im: address('QUON_IM', '127.0.0.1:5100'),
    store: address('QUON_STORE', '127.0.0.1:9000'),
    dataFolder: environment.QUON_DATA || './data',
  };
}

function parseAddress(name: string, text: string): Address {
  const match = text.match(/^([^:\s]+):(\d{1,5})$/);
  const port = Number(match?.[2]);
  if (!match?.[1] || port > 65535) throw new Error(`${name} must be HOST:PORT, not "${text}"`);
  return { host: match[1], port };
}
