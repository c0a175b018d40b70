import { receive } from './http';

/** In ms: a line over which nothing comes for so long has died, and the next request opens another. */
const LONGEST_SILENCE = 15_000;

const fetched = new Map<string, Promise<void>>();
let hasStarted = false;

/** The app stands. Whoever waits too long for that starts it anew, and until then its files come in the quickest way. */
export const noteStarted = (): void => {
  hasStarted = true;
};

/**
 * Has the app's own files in the browser's cache before it runs them: it asks for each module once, and whoever needs one
 * to which no answer comes would wait for it until the app starts anew.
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
  if (!hasStarted) return;
  try {
    await receive(address, LONGEST_SILENCE);
  } catch (cause) {
    fetched.delete(address);
    // Whatever was to be done with it isn't at fault.
    throw new TypeError(`${address} didn't arrive`, { cause });
  }
}
