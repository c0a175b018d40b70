import { TrackOnline } from '@/api/client/track';
import { formatDate } from '@/app/dates';
import { SingleFlight } from '@/app/SingleFlight';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

const pause = 2 * 60 * 1000;

/** Tells the back end that the user is here, at most every 2 minutes. */
export class OnlineReport {
  private readonly reporting = new SingleFlight(async () => {
    if (!(await TrackOnline.saveData())) return;
    await this.store.setString('save_data_time', formatDate(new Date(), 'yyyy-MM-dd HH:mm:ss'));
  });

  constructor(private readonly store: KeyValueStore) {}

  async reportIfDue(): Promise<void> {
    // A time that can't be read counts as never, one in the future too: the next success writes it anew.
    const passed = Date.now() - Date.parse(this.store.getString('save_data_time'));
    if (!(passed >= 0 && passed < pause)) await this.reporting.run();
  }
}
