import { downloadAppFile } from './fileTransfers';

/** A connection that delivers no data for this long is considered dead. */
const IDLE_TIMEOUT_MS = 15_000;

const fetched = new Map<string, Promise<void>>();
let isEnabled = false;

/**
 * Call this once the app has started. Before that, `fetchCode` does nothing, because it would delay the
 * start.
 */
export const enableFetchCode = (): void => {
  isEnabled = true;
};

/**
 * Downloads code into the browser's cache before it is imported. A direct import could hang until the app is
 * reloaded: browsers request each module only once, even if the server never responds.
 */
export async function fetchCode(urls: readonly string[]): Promise<void> {
  await Promise.all(
    urls.map((url) => {
      const fetching = fetched.get(url) ?? fetchFile(url);
      fetched.set(url, fetching);
      return fetching;
    }),
  );
}

async function fetchFile(url: string): Promise<void> {
  if (!isEnabled) return;
  try {
    await downloadAppFile(url, IDLE_TIMEOUT_MS);
  } catch (cause) {
    fetched.delete(url);
    // Callers treat a TypeError as a network failure.
    throw new TypeError(`${url} didn't arrive`, { cause });
  }
}
