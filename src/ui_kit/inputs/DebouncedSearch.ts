import { action, makeAutoObservable } from 'mobx';

/** Searches while the user types, or immediately on request. Ignores the results of outdated searches. */
export class DebouncedSearch<Query, Results> {
  /** The previous results stay until newer ones arrive. */
  found?: { readonly query: Query; readonly results: Results } = undefined;
  isSearching = false;
  hasFailed = false;
  private latestQuery?: Query = undefined;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    /**
     * Resolves to undefined if the server doesn't respond. A slow search can pass its first results to
     * `showFirst`.
     */
    private readonly find: (
      query: Query,
      showFirst: (results: Results) => void,
    ) => Promise<Results | undefined>,
    private readonly delayMs = 1000,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Searches once the user stops typing. Never resolves if another search starts first. */
  searchDebounced(query: Query): Promise<boolean> {
    this.begin(query);
    return new Promise((resolve) => {
      this.timer = setTimeout(() => resolve(this.search(query)), this.delayMs);
    });
  }

  /** Resolves to false if another search has started in the meantime. */
  async search(query: Query): Promise<boolean> {
    this.begin(query);
    const showFirst = (results: Results) => {
      if (query === this.latestQuery) this.found = { query, results };
    };
    let results: Results | undefined;
    try {
      results = await this.find(query, action(showFirst));
    } finally {
      this.end(query, results);
    }
    return query === this.latestQuery;
  }

  stop(): void {
    clearTimeout(this.timer);
    this.latestQuery = undefined;
    this.isSearching = false;
  }

  /** Stops the search and removes the results. */
  clear(): void {
    this.stop();
    this.found = undefined;
  }

  private begin(query: Query): void {
    this.stop();
    this.latestQuery = query;
    this.isSearching = true;
    this.hasFailed = false;
  }

  private end(query: Query, results: Results | undefined): void {
    if (query !== this.latestQuery) return;
    this.isSearching = false;
    this.hasFailed = !results;
    this.found = results && { query, results };
  }
}
