import { observable } from 'mobx';
import type { StorePort } from '@/im/client/store/StorePort';
import { packet, range } from '@/im/client/store/testRecords';
import { openWorkerStore } from '@/im/client/store/workerStore';

/** What tests reach from outside. */
const exposed = { observable, openWorkerStore, packet, range, left: undefined as StorePort | undefined };

declare global {
  interface Window {
    messageStore: typeof exposed;
  }
}
window.messageStore = exposed;
