import type { Collection, Store } from '../storage/store';

export interface Release {
  version: string;
  changelog: string;
  /** URL of the download. If it is empty, the app opens the website. */
  url: string;
  isForce: boolean;
}

export class Releases {
  private readonly releases: Collection<Release>;

  constructor(store: Store) {
    this.releases = store.collection('releases');
  }

  latest(): Release {
    return this.releases.get('latest') ?? { version: '', changelog: '', url: '', isForce: false };
  }

  setLatest(release: Partial<Release>): Release {
    return this.releases.put('latest', { ...this.latest(), ...release });
  }
}

/** Compares versions number by number: 3.10.0 is newer than 3.9.2. */
export const isNewer = (version: string, than: string) =>
  version.localeCompare(than, 'en', { numeric: true }) > 0;
