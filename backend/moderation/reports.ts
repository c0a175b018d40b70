import { type Clock, day } from '../clock';
import { same } from '../storage/same';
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

  /** Somebody who has heard no answer says it again: the same words count once a day. */
  file(about: string, by: number, details: object): void {
    const [report, at] = [{ about, by, details }, this.now()];
    if (this.list().some((known) => at - known.at < day && same(known, report))) return;
    this.reports.put(this.store.nextNumber('report'), { ...report, at });
  }

  list(): Report[] {
    return [...this.reports.values()];
  }
}
