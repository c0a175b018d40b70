import { makeAutoObservable, runInAction } from 'mobx';

/**
 * Looks for what somebody types: once he pauses, or at once when he says that he is done. Of several searches that race,
 * the last one counts.
 */
export class DebouncedSearch<Query, Results> {
  /** What was found last stays until something newer is there. */
  found?: { readonly query: Query; readonly results: Results } = undefined;
  isSearching = false;
  hasFailed = false;
  private latest?: Query = undefined;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    /** Gives nothing when nobody answers. */
    private readonly find: (query: Query) => Promise<Results | undefined>,
    /** In ms: whoever goes on typing within that is about to look for something else. */
    private readonly pause = 1000,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Answers only when nobody types on before it begins; as `search` does, then. */
  searchSoon(query: Query): Promise<boolean> {
    this.begin(query);
    return new Promise((resolve) => {
      this.timer = setTimeout(() => resolve(this.search(query)), this.pause);
    });
  }

  /** False when another search took its place. */
  async search(query: Query): Promise<boolean> {
    this.begin(query);
    const results = await this.find(query);
    if (query !== this.latest) return false;
    runInAction(() => {
      this.isSearching = false;
      this.hasFailed = !results;
      this.found = results && { query, results };
    });
    return true;
  }

  /** Forgets what a search under way may still bring. */
  stop(): void {
    clearTimeout(this.timer);
    this.latest = undefined;
    this.isSearching = false;
  }

  private begin(query: Query): void {
    this.stop();
    this.latest = query;
    this.isSearching = true;
    this.hasFailed = false;
  }
}
