import type { ImSession } from './ImSession';

/** An app without instant messaging: no connection, nothing unread. */
export const noIm: ImSession = {
  unreadTotal: 0,
  ensureStarted: async () => {},
  onAppPaused() {},
  onAppResumed() {},
  resetSession: async () => {},
};
