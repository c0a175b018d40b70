/**
 * Addresses and data folder of the simulated back end. Each setting is an environment variable:
 *
 *   QUON_GATEWAY  gRPC gateway                                                   127.0.0.1:9090
 *   QUON_IM       instant-messaging server                                       127.0.0.1:5100
 *   QUON_STORE    object store, web pages, map tiles, place search, /control     127.0.0.1:9000
 *   QUON_DATA     folder with all persistent data                                ./data
 *   TZ            time zone of dates and times in texts                          the machine's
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
 * The product's data contains public URLs: https://NAME.quon.test/PATH. On a single machine, the web server
 * serves all of them as http://QUON_STORE/NAME/PATH, with the same query. For example, the host fetches
 * "https://quon-im.oss.quon.test/a.jpg" from "http://127.0.0.1:9000/quon-im.oss/a.jpg".
 *
 *   BUCKET.oss     uploads: PUT /KEY
 *   oss, cdn       uploaded pictures and videos, see below
 *   media          media of chat messages
 *   www            terms, privacy policy, shared posts and the home page
 *   tiles          map tiles, also as t0.tiles to t7.tiles
 *   search         the two place searches
 *   sdk            server side of the simulated vendor SDKs
 *   control        controls for tests and developers
 */
const webDomain = 'quon.test';

/** The app uses the origin of a picture's URL to recognize pictures that are still under review. */
export const webOrigins = {
  /** Pictures that aren't approved yet. Requests need a signature. */
  underReview: `https://oss.${webDomain}`,
  /** Public, except for the pictures in private albums. */
  approved: `https://cdn.${webDomain}`,
  /** Requests need a signature. */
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
