import { TrackOnline } from '@/api/client/track';
import { formatDate } from '@/app/dates';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

const pause = 2 * 60 * 1000;

/** Tells the back end that the user is here, at most every 2 minutes. */
export class OnlineReport {
  private running = false;

  constructor(private readonly store: KeyValueStore) {}

  async reportIfDue(): Promise<void> {
    // A time that can't be read counts as never, one in the future too: the next success writes it anew.
    const passed = Date.now() - Date.parse(this.store.getString('save_data_time'));
    if (this.running || (passed >= 0 && passed < pause)) return;
    this.running = true;
    const reply = await TrackOnline.saveData().finally(() => {
      this.running = false;
    });
    if (reply) await this.store.setString('save_data_time', formatDate(new Date(), 'yyyy-MM-dd HH:mm:ss'));
  }
}
