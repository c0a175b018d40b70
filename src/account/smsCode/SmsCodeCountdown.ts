import { makeAutoObservable } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

const COOLDOWN_SECONDS = 60;

/**
 * Counts down until the user may request another verification code. The end time is stored, and all pages
 * that send codes share it. The user can't shorten the wait by leaving the page or restarting the app.
 */
export class SmsCodeCountdown {
  /** 0 if the user may request a code now. */
  secondsLeft = 0;
  private timer?: ReturnType<typeof setInterval>;

  constructor(private readonly store: KeyValueStore) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.tick();
  }

  start(): void {
    this.store.setInt('sms_code_expire_time', Date.now() + COOLDOWN_SECONDS * 1000);
    this.resume();
  }

  /** Continues a countdown that another page has started, if there is one. */
  resume(): Disposer {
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
    const seconds = Math.ceil((end - Date.now()) / 1000);
    // If more time is left than a full countdown takes, the phone's clock was set back. The countdown then
    // ends.
    this.secondsLeft = seconds > 0 && seconds <= COOLDOWN_SECONDS ? seconds : 0;
    if (this.secondsLeft > 0) return;
    this.stop();
    if (end > 0) this.store.remove('sms_code_expire_time');
  }
}
