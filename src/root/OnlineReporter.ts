import { TrackOnline } from '@/api/client/track';
import { formatDate } from '@/app/dates';
import { SingleFlight } from '@/app/SingleFlight';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';

const REPORT_INTERVAL_MS = 2 * 60 * 1000;

export class OnlineReporter {
  private readonly reporting = new SingleFlight(async () => {
    if (!(await TrackOnline.saveData())) return;
    await this.store.setString('save_data_time', formatDate(new Date(), 'yyyy-MM-dd HH:mm:ss'));
  });

  constructor(private readonly store: KeyValueStore) {}

  async reportIfDue(): Promise<void> {
    // Also report if the stored time is invalid or in the future. Each report stores the current time.
    const passed = Date.now() - Date.parse(this.store.getString('save_data_time'));
    if (!(passed >= 0 && passed < REPORT_INTERVAL_MS)) await this.reporting.run();
  }
}
