import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

interface Report {
  about: string;
  by: number;
  at: number;
  details: object;
}

/** Complaints and feedback, kept for whoever looks after the community. */
export class Reports {
  private readonly reports: Collection<Report>;

  constructor(
    private readonly store: Store,
    private readonly now: Clock,
  ) {
    this.reports = store.collection('reports');
  }

  file(about: string, by: number, details: object): void {
    this.reports.put(this.store.nextNumber('report'), { about, by, at: this.now(), details });
  }

  list(): Report[] {
    return [...this.reports.values()];
  }
}
