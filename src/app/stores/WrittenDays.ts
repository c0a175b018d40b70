import type { Table } from '@/device/storage/Table';
import { isJsonObject, readJson } from './readJson';

/** The key of the entry that stores when the other entries were written. */
export const WRITTEN_DAYS_KEY = 'written';

/** The days of all entries are saved together, at most once a minute. */
const SAVE_DELAY_MS = 60_000;
const MAX_AGE_DAYS = 30;

/** Remembers on which day each entry of a table was last written, and removes entries that are too old. */
export class WrittenDays {
  private days?: Promise<Record<string, number>>;
  private saveTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly table: Table<string>) {}

  async record(key: string): Promise<void> {
    const days = await this.load();
    if (days[key] === today()) return;
    days[key] = today();
    this.saveTimer ??= setTimeout(() => {
      this.saveTimer = undefined;
      this.save().catch(() => {});
    }, SAVE_DELAY_MS);
  }

  /** Removes the given entries if they were last written over a month ago. */
  async removeExpired(keys: readonly string[]): Promise<void> {
    const days = await this.load();
    // An entry's day is missing if the app was closed before it saved the day.
    for (const key of keys) days[key] ??= today();
    const expired = keys.filter((key) => (days[key] ?? 0) < today() - MAX_AGE_DAYS);
    await this.table.remove(expired);
    for (const key of expired) delete days[key];
    await this.save();
  }

  /** Call this when the table is cleared. */
  reset(): void {
    this.days = undefined;
  }

  private load(): Promise<Record<string, number>> {
    this.days ??= readJson(this.table, WRITTEN_DAYS_KEY).then((days) =>
      isJsonObject(days) ? (days as Record<string, number>) : {},
    );
    return this.days;
  }

  /** Does nothing if the table was cleared in the meantime. */
  private async save(): Promise<void> {
    const days = await this.days;
    if (days) await this.table.write(new Map([[WRITTEN_DAYS_KEY, JSON.stringify(days)]]));
  }
}

/** The current day as a number of days since 1970. */
const today = () => Math.floor(Date.now() / (24 * 60 * 60 * 1000));
