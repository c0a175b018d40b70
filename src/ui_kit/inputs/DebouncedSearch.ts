import { makeAutoObservable } from 'mobx';

/** Searches while the user types, or immediately on request. Ignores the results of outdated searches. */
export class DebouncedSearch<Query, Results> {
  /** The previous results stay until newer ones arrive. */
  found?: { readonly query: Query; readonly results: Results } = undefined;
  isSearching = false;
  hasFailed = false;
  private latestSearchId = 0;

  constructor(
    /**
     * Resolves to undefined if the server doesn't respond. A slow search can pass its first results to
     * `showFirst`.
     */
    private readonly fetchResults: (
      query: Query,
      showFirst: (results: Results) => void,
    ) => Promise<Results | undefined>,
    private readonly debounceMs = 1000,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Searches once the user stops typing. Resolves to false if another search has started in the meantime. */
  searchDebounced(query: Query): Promise<boolean> {
    return this.search(query, this.debounceMs);
  }

  /** Resolves to false if another search has started in the meantime. */
  searchNow(query: Query): Promise<boolean> {
    return this.search(query, 0);
  }

  stop(): void {
    this.latestSearchId++;
    this.isSearching = false;
  }

  /** Stops the search and removes the results. */
  clear(): void {
    this.stop();
    this.found = undefined;
  }

  private async search(query: Query, delayMs: number): Promise<boolean> {
    const searchId = ++this.latestSearchId;
    const isLatest = () => searchId === this.latestSearchId;
    this.isSearching = true;
    this.hasFailed = false;
    if (delayMs > 0) await new Promise((resolve) => setTimeout(resolve, delayMs));
    if (!isLatest()) return false;
    let results: Results | undefined;
    try {
      results = await this.fetchResults(query, (firstResults) => {
        if (isLatest()) this.show(query, firstResults);
      });
    } finally {
      if (isLatest()) this.end(query, results);
    }
    return isLatest();
  }

  private show(query: Query, results: Results): void {
    this.found = { query, results };
  }

  private end(query: Query, results: Results | undefined): void {
    this.isSearching = false;
    this.hasFailed = !results;
    this.found = results && { query, results };
  }
}
