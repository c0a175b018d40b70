import { action, makeAutoObservable } from 'mobx';

/** Each search has its own object, which distinguishes it from other searches for the same text. */
interface Search<Query> {
  readonly query: Query;
}

/** Searches while the user types, or immediately on request. Ignores the results of outdated searches. */
export class DebouncedSearch<Query, Results> {
  /** The previous results stay until newer ones arrive. */
  found?: { readonly query: Query; readonly results: Results } = undefined;
  isSearching = false;
  hasFailed = false;
  private latest?: Search<Query> = undefined;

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

  /** Searches once the user stops typing. Resolves to false if another search has started in the meantime. */
  async searchDebounced(query: Query): Promise<boolean> {
    const search = this.begin(query);
    await new Promise((resolve) => setTimeout(resolve, this.delayMs));
    return search === this.latest && this.run(search);
  }

  /** Resolves to false if another search has started in the meantime. */
  search(query: Query): Promise<boolean> {
    return this.run(this.begin(query));
  }

  stop(): void {
    this.latest = undefined;
    this.isSearching = false;
  }

  /** Stops the search and removes the results. */
  clear(): void {
    this.stop();
    this.found = undefined;
  }

  private begin(query: Query): Search<Query> {
    const search = { query };
    this.latest = search;
    this.isSearching = true;
    this.hasFailed = false;
    return search;
  }

  private async run(search: Search<Query>): Promise<boolean> {
    const { query } = search;
    const showFirst = (results: Results) => {
      if (search === this.latest) this.found = { query, results };
    };
    let results: Results | undefined;
    try {
      results = await this.find(query, action(showFirst));
    } finally {
      this.end(search, results);
    }
    return search === this.latest;
  }

  private end(search: Search<Query>, results: Results | undefined): void {
    if (search !== this.latest) return;
    this.isSearching = false;
    this.hasFailed = !results;
    this.found = results && { query: search.query, results };
  }
}
