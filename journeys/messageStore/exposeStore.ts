import { observable } from 'mobx';
import { openWorkerStore } from '@/im/client/store/openWorkerStore';
import type { StorePort } from '@/im/client/store/StorePort';
import { ANN, liveMessage, ME, range } from '@/im/client/store/testRecords';

/** The tests access these values in the page, as `window.messageStore`. */
const exposed = {
  /** Opens the account's database. */
  async open(onDiskFull?: () => void): Promise<StorePort> {
    const { store } = await openWorkerStore(ME, 0, { onDiskFull });
    return store;
  },
  chat: { channelId: ANN, channelType: 1 },
  /** Messages from Ann. */
  packets: (first: number, last: number) => range(first, last).map((seq) => liveMessage(seq)),
  observable,
  /** Locks the files of all databases. They are unlocked again within half a second. */
  lockFiles: () =>
    new Promise<void>((resolve) => {
      const worker = new Worker(new URL('./lockFiles.ts', import.meta.url), { type: 'module' });
      worker.addEventListener('message', () => resolve());
    }),
  /** A store that a test leaves open between two calls of `page.evaluate`. */
  openStore: undefined as StorePort | undefined,
};

declare global {
  interface Window {
    messageStore: typeof exposed;
  }
}
window.messageStore = exposed;
