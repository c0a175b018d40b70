import { observable } from 'mobx';
import { openWorkerStore } from '@/im/client/store/openWorkerStore';
import type { StorePort } from '@/im/client/store/StorePort';
import { packet, range } from '@/im/client/store/testRecords';

const lockFiles = () =>
  new Promise((resolve) => {
    const worker = new Worker(new URL('./lockFiles.ts', import.meta.url), { type: 'module' });
    worker.addEventListener('message', resolve);
  });

/** Everything that the journeys need in the page. */
const exposed = {
  lockFiles,
  observable,
  openWorkerStore,
  packet,
  range,
  /** A store that a test leaves open between two calls of `page.evaluate`. */
  openStore: undefined as StorePort | undefined,
};

declare global {
  interface Window {
    messageStore: typeof exposed;
  }
}
window.messageStore = exposed;
