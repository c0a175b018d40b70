import { formatDate } from '@/app/dates';
import type { Services } from '@/app/services';
import type { ReportKind } from './reasons';

/** What the user has entered in a report. */
interface SentReport {
  subjectId: number;
  reason: string;
  description: string;
  picturePaths: readonly string[];
}

const MAX_REPORTS = 10;

/** Remembers the user's latest reports, so that a report isn't sent twice on the same day. */
export class SentReports {
  private readonly key: `${number}_report_${ReportKind}_list`;

  constructor(
    private readonly services: Pick<Services, 'store' | 'currentUser'>,
    kind: ReportKind,
  ) {
    this.key = services.currentUser.userKey(`_report_${kind}_list`);
  }

  has(report: SentReport): boolean {
    return this.fingerprints.includes(fingerprintOf(report));
  }

  add(report: SentReport): void {
    const fingerprint = fingerprintOf(report);
    const others = this.fingerprints.filter((other) => other !== fingerprint);
    void this.services.store.setStringList(this.key, [...others, fingerprint].slice(-MAX_REPORTS));
  }

  private get fingerprints(): readonly string[] {
    return this.services.store.getStringList(this.key);
  }
}

/** Two reports have the same fingerprint if the user enters the same things on the same day. */
function fingerprintOf({ subjectId, reason, description, picturePaths }: SentReport): string {
  const today = formatDate(new Date(), 'yyyy-M-d');
  return JSON.stringify([subjectId, today, reason, description, picturePaths]);
}
