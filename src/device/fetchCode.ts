import { receive } from './http';

/** A connection without data for this long is dead. The next request then opens a new one. */
const IDLE_TIMEOUT_MS = 15_000;

const fetched = new Map<string, Promise<void>>();
let isEnabled = false;

/** Before this call, `fetchCode` does nothing: that is faster, and the user can reload an app that fails to start. */
export const enableFetchCode = (): void => {
  isEnabled = true;
};

/**
 * Downloads code into the browser's cache before it is imported. Browsers request each module only once, so an import
 * without an answer would hang until the app is reloaded.
 */
export async function fetchCode(addresses: readonly string[]): Promise<void> {
  await Promise.all(
    addresses.map((address) => {
      const fetching = fetched.get(address) ?? fetchFile(address);
      fetched.set(address, fetching);
      return fetching;
    }),
  );
}

async function fetchFile(address: string): Promise<void> {
  if (!isEnabled) return;
  try {
    await receive(address, IDLE_TIMEOUT_MS);
  } catch (cause) {
    fetched.delete(address);
    // A TypeError marks this as a network failure.
    throw new TypeError(`${address} didn't arrive`, { cause });
  }
}
