import { makeAutoObservable } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

const SECONDS = 60;

/**
 * The seconds until another code may be asked for. All pages that send codes share the stored moment of its end, so
 * that leaving a page, or the app, shortens no wait.
 */
export class SmsCodeCountdown {
  /** 0: another code may be asked for. */
  left = 0;
  private timer?: ReturnType<typeof setInterval>;

  constructor(private readonly store: KeyValueStore) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.tick();
  }

  start(): void {
    this.store.setInt('sms_code_expire_time', Date.now() + SECONDS * 1000);
    this.go();
  }

  /** Counts on, from wherever it stands. */
  go(): Disposer {
    this.stop();
    this.timer = setInterval(() => this.tick(), 1000);
    this.tick();
    return () => this.stop();
  }

  private stop(): void {
    clearInterval(this.timer);
  }

  private tick(): void {
    const end = this.store.getInt('sms_code_expire_time');
    const left = Math.ceil((end - Date.now()) / 1000);
    // A longer wait comes from a clock that was put back.
    this.left = left > 0 && left <= SECONDS ? left : 0;
    if (this.left > 0) return;
    this.stop();
    if (end > 0) this.store.remove('sms_code_expire_time');
  }
}
