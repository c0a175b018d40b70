import { vi } from 'vitest';

/**
 * The uploads that the app has started during a test. Each upload stays pending until the test calls
 * `respond`, unless `respondToUploads` was called before.
 */
export let uploads: FakeUpload[] = [];
let respondsToAll = false;

export function stubUploads(): void {
  uploads = [];
  respondsToAll = false;
  vi.stubGlobal('XMLHttpRequest', FakeUpload);
}

export function respondToUploads(): void {
  respondsToAll = true;
}

/** Waits until exactly one upload is pending, and returns it. */
export function nextUpload(): Promise<FakeUpload> {
  return vi.waitFor(() => {
    if (uploads.length !== 1) throw new Error(`${uploads.length} uploads`);
    return uploads.pop()!;
  });
}

/** Replaces `XMLHttpRequest`, with only those members that uploads use. */
class FakeUpload {
  upload: { onprogress?(event: { loaded: number; total: number }): void } = {};
  headers: Record<string, string> = {};
  url = '';
  status = 0;
  responseText = '';
  date = '';
  onload = () => {};
  onerror = () => {};
  onloadend = () => {};

  /** Uploads go through a proxy. The `url` parameter of the proxy's URL contains the actual upload URL. */
  open(_method: string, proxyUrl: string) {
    this.url = new URLSearchParams(proxyUrl.split('?')[1]).get('url')!;
  }

  setRequestHeader(name: string, value: string) {
    this.headers[name] = value;
  }

  send() {
    uploads.push(this);
    if (respondsToAll) queueMicrotask(() => this.respond(200));
  }

  abort() {
    this.onloadend();
  }

  getResponseHeader(_name: 'date') {
    return this.date;
  }

  failConnection() {
    this.onerror();
    this.onloadend();
  }

  respond(status: number, date = '') {
    this.status = status;
    this.date = date;
    this.onload();
    this.onloadend();
  }
}
