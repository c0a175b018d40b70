import { vi } from 'vitest';

/** For tests: the uploads that left the phone. They stay unanswered unless the test answers them. */
export let uploads: FakeUpload[] = [];
let answersAll = false;

export function stubUploads(): void {
  uploads = [];
  answersAll = false;
  vi.stubGlobal('XMLHttpRequest', FakeUpload);
}

export function answerUploads(): void {
  answersAll = true;
}

/** The one upload that is under way. */
export function nextUpload(): Promise<FakeUpload> {
  return vi.waitFor(() => {
    if (uploads.length !== 1) throw new Error(`${uploads.length} uploads`);
    return uploads.pop()!;
  });
}

class FakeUpload {
  upload: { onprogress?(event: { loaded: number; total: number }): void } = {};
  headers: Record<string, string> = {};
  url = '';
  status = 0;
  responseText = '';
  date = '';
  onload = () => {};
  onerror = () => {};
  onabort = () => {};

  open(_method: string, carried: string) {
    this.url = new URLSearchParams(carried.split('?')[1]).get('url')!;
  }

  setRequestHeader(name: string, value: string) {
    this.headers[name] = value;
  }

  send() {
    uploads.push(this);
    if (answersAll) queueMicrotask(() => this.answer(200));
  }

  abort() {
    this.onabort();
  }

  getResponseHeader(_name: 'date') {
    return this.date;
  }

  breakOff() {
    this.onerror();
  }

  answer(status: number, date = '') {
    this.status = status;
    this.date = date;
    this.onload();
  }
}
