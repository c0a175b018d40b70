import { observable } from 'mobx';
import type { StorePort } from '@/im/client/store/StorePort';
import { packet, range } from '@/im/client/store/testRecords';
import { openWorkerStore } from '@/im/client/store/workerStore';

const holdFiles = () =>
  new Promise((resolve) => {
    const worker = new Worker(new URL('./holdFiles.ts', import.meta.url), { type: 'module' });
    worker.addEventListener('message', resolve);
  });

/** What tests reach from outside. */
const exposed = {
  holdFiles,
  observable,
  openWorkerStore,
  packet,
  range,
  left: undefined as StorePort | undefined,
};

declare global {
  interface Window {
    messageStore: typeof exposed;
  }
}
window.messageStore = exposed;
