import { TrackOnline } from '@/api/client/track';
import { formatDate } from '../dates';
import type { KeyValueStore } from '../stores/KeyValueStore';

const pause = 2 * 60 * 1000;

/** Tells the back end that the user is here, at most every 2 minutes. */
export class OnlineReport {
  constructor(private readonly store: KeyValueStore) {}

  async reportIfDue(): Promise<void> {
    // A time that can't be read counts as never: the next success writes it anew.
    const last = Date.parse(this.store.getString('save_data_time'));
    if (Date.now() - last < pause) return;
    const reply = await TrackOnline.saveData();
    if (reply) await this.store.setString('save_data_time', formatDate(new Date(), 'yyyy-MM-dd HH:mm:ss'));
  }
}
