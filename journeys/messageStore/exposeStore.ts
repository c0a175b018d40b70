import { observable } from 'mobx';
import { fetchCode, noteStarted } from '@/device/fetchCode';
import type { OpenStore, StorePort } from '@/im/client/store/StorePort';
import { packet, range } from '@/im/client/store/testRecords';
import { openWorkerStore } from '@/im/client/store/workerStore';

const openStore: OpenStore = (...account) => openWorkerStore(...account, fetchCode);

const holdFiles = () =>
  new Promise((resolve) => {
    const worker = new Worker(new URL('./holdFiles.ts', import.meta.url), { type: 'module' });
    worker.addEventListener('message', resolve);
  });

/** What tests reach from outside. */
const exposed = {
  holdFiles,
  observable,
  openWorkerStore: openStore,
  packet,
  range,
  left: undefined as StorePort | undefined,
};

declare global {
  interface Window {
    messageStore: typeof exposed;
  }
}
noteStarted();
window.messageStore = exposed;
