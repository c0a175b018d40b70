const LOCK_NAME = 'quon running';

/**
 * Wait this long for the lock: after a reload on a busy phone, the old page may still hold it for a moment.
 */
const LOCK_TIMEOUT_MS = 1500;

/** Lets the app run in only one window at a time, because two windows would overwrite each other's data. */
export const singleInstance = {
  /**
   * Resolves to false if the app is running in another window. If another window takes over later, `onLost`
   * is called and must stop the app.
   */
  claim(onLost: () => void): Promise<boolean> {
    return hold({ signal: AbortSignal.timeout(LOCK_TIMEOUT_MS) }, onLost);
  },

  /** Stops the app in the other window, and lets it run in this one. For `onLost`, see `claim`. */
  async takeOver(onLost: () => void): Promise<void> {
    await hold({ steal: true }, onLost);
  },
};

function hold(options: LockOptions, onLost: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const untilStolen = navigator.locks.request(LOCK_NAME, options, () => {
      resolve(true);
      return new Promise(() => {});
    });
    untilStolen.catch(({ name }: DOMException) => (name === 'TimeoutError' ? resolve(false) : onLost()));
  });
}
