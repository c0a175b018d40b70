/**
 * Where the stand-in back end listens and keeps its data. Every setting is an environment variable:
 *
 *   QUON_GATEWAY  gRPC gateway, all twelve packages                              127.0.0.1:9090
 *   QUON_IM       instant-messaging server                                       127.0.0.1:5100
 *   QUON_STORE    object store, web pages, map tiles, place search, /control     127.0.0.1:9000
 *   QUON_DATA     folder of everything that outlives a restart                   ./data
 *   TZ            its users' time zone, in which texts tell days and hours       the machine's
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
 * machine the store serves them all, as http://QUON_STORE/NAME/PATH (query unchanged). Whoever fetches one,
 * as the host does for the app, replaces its beginning and nothing else: "https://quon-im.oss.quon.test/a.jpg"
 * is read from "http://127.0.0.1:9000/quon-im.oss/a.jpg".
 *
 *   BUCKET.oss     uploads: PUT /KEY
 *   oss, cdn       uploaded pictures and videos, see below
 *   media          media of chat messages
 *   www            terms, privacy policy, shared posts and the home page
 *   tiles          map tiles; t0.tiles to t7.tiles answer the same
 *   search         the two place searches
 *   sdk, control   the other side of the SDK stand-ins, and the levers for tests and people
 */
const webDomain = 'quon.test';

/** Clients tell a picture under review from an approved one by its address alone. */
export const webAddress = {
  /** Nobody has approved these yet; readable only with a signature. */
  underReview: `https://oss.${webDomain}`,
  /** Readable by everybody, but for private albums. */
  approved: `https://cdn.${webDomain}`,
  /** Readable only with a signature. */
  chatMedia: `https://media.${webDomain}`,
  website: `https://www.${webDomain}`,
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
