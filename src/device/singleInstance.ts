const RUNNING = 'quon running';

/**
 * One account's data bears one running app. The window that claims it first runs; another one may take over, and
 * the first then hears that it is to stop.
 */
export const singleInstance = {
  /** False: another window runs the app. */
  claim(onLost: () => void): Promise<boolean> {
    return hold({ ifAvailable: true }, onLost);
  },

  async takeOver(onLost: () => void): Promise<void> {
    await hold({ steal: true }, onLost);
  },
};

function hold(options: LockOptions, onLost: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const untilStolen = navigator.locks.request(RUNNING, options, (lock) => {
      resolve(lock !== null);
      return lock && new Promise(() => {});
    });
    untilStolen.catch(onLost);
  });
}
