import { type Clock, DAY } from '../clock';
import { hasValues } from '../storage/hasValues';
import type { Collection, Store } from '../storage/store';

interface Report {
  about: string;
  by: number;
  at: number;
  details: object;
}

/** Stores the reports and feedback that users send. */
export class Reports {
  private readonly reports: Collection<Report>;

  constructor(
    private readonly store: Store,
    private readonly now: Clock,
  ) {
    this.reports = store.collection('reports');
  }

  get(id: number): Report | undefined {
    return this.reports.get(id);
  }

  /**
   * Stores a report and returns its id. Returns undefined if the user has already sent the same report within
   * a day.
   */
  add(about: string, by: number, details: object): number | undefined {
    const report = { about, by, details };
    const at = this.now();
    if (this.list().some((known) => at - known.at < DAY && hasValues(known, report))) return undefined;
    const id = this.store.nextNumber('report');
    this.reports.put(id, { ...report, at });
    return id;
  }

  list(): Report[] {
    return [...this.reports.values()];
  }
}
