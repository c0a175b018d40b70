import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import { serverNow } from '@/device/serverClock';
import { hashPin, matchesPinHash } from './pinHash';

/**
 * The number of wrong PINs without a penalty. After that, the user has to wait after each wrong PIN: 1
 * minute, then 2, 4 and so on.
 */
const FREE_ATTEMPTS = 4;
const MINUTE_MS = 60_000;
const MAX_PAUSE_MINUTES = 64;

/** The PIN that turns teen mode off. After too many wrong PINs, the user has to wait before trying again. */
export class StoredPin {
  constructor(private readonly store: KeyValueStore) {}

  /** Resolves with false if the phone's storage is full. */
  async save(pin: string): Promise<boolean> {
    if (!(await this.store.setString('go_teenage_pwd', await hashPin(pin)))) return false;
    await this.store.setInt('teenage_wrong_pins', 0);
    await this.store.remove('teenage_pause_end');
    return true;
  }

  /** How long the user still has to wait before the next attempt, rounded up. */
  get pauseMinutes(): number {
    const pauseMs = this.store.getInt('teenage_pause_end') - serverNow();
    return Math.max(Math.ceil(pauseMs / MINUTE_MS), 0);
  }

  /** Whether the PIN is right. Counts wrong PINs. */
  async verify(pin: string): Promise<boolean> {
    const isRight = await matchesPinHash(pin, this.store.getString('go_teenage_pwd'));
    if (!isRight) await this.recordWrongPin();
    return isRight;
  }

  private async recordWrongPin(): Promise<void> {
    const wrongPins = this.store.getInt('teenage_wrong_pins') + 1;
    await this.store.setInt('teenage_wrong_pins', wrongPins);
    const pauseCount = wrongPins - FREE_ATTEMPTS;
    if (pauseCount <= 0) return;
    const pauseMinutes = Math.min(2 ** (pauseCount - 1), MAX_PAUSE_MINUTES);
    await this.store.setInt('teenage_pause_end', serverNow() + pauseMinutes * MINUTE_MS);
  }
}
