const RUNNING = 'quon running';

/** In ms: whoever reloads the app on a busy phone comes before the browser has put the last page away. */
const GRACE = 1500;

/**
 * One account's data bears one running app. The window that claims it first runs; another one may take over, and
 * the first then hears that it is to stop.
 */
export const singleInstance = {
  /** False: another window runs the app. */
  claim(onLost: () => void): Promise<boolean> {
    return hold({ signal: AbortSignal.timeout(GRACE) }, onLost);
  },

  async takeOver(onLost: () => void): Promise<void> {
    await hold({ steal: true }, onLost);
  },
};

function hold(options: LockOptions, onLost: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const untilStolen = navigator.locks.request(RUNNING, options, () => {
      resolve(true);
      return new Promise(() => {});
    });
    untilStolen.catch(({ name }: DOMException) => (name === 'TimeoutError' ? resolve(false) : onLost()));
  });
}
