import type { TextKey } from '@/app/texts/texts';

export type ReportKind = 'post' | 'comment' | 'user';

export interface Reason {
  /** The translated title is sent to the server as the report's category. */
  title: TextKey;
  hint: TextKey;
  needsEvidence?: boolean;
}

/** Returns the reasons for a report in the order in which the page lists them. */
export function reasonsOf(kind: ReportKind): Reason[] {
  // Some hints give examples, which depend on the kind of report.
  const suffix = ({ post: 'Post', comment: 'Comment', user: 'User' } as const)[kind];
  const rumors: Reason = { title: 'reportReasonRumors', hint: 'reportReasonRumorsHint' };
  return [
    { title: 'reportReasonFraud', hint: `reportReasonFraudHint${suffix}` },
    {
      title: 'reportReasonInsult',
      hint: kind === 'comment' ? 'reportReasonInsultHintComment' : 'reportReasonInsultHint',
    },
    { title: 'reportReasonSexual', hint: 'reportReasonSexualHint' },
    { title: 'reportReasonMoney', hint: 'reportReasonMoneyHint' },
    { title: 'reportReasonSpam', hint: `reportReasonSpamHint${suffix}` },
    { title: 'reportReasonBullying', hint: 'reportReasonBullyingHint' },
    { title: 'reportReasonMinors', hint: 'reportReasonMinorsHint' },
    { title: 'reportReasonPortrait', hint: 'reportReasonPortraitHint', needsEvidence: kind !== 'comment' },
    { title: 'reportReasonPolitics', hint: 'reportReasonPoliticsHint' },
    { title: 'reportReasonDrugs', hint: 'reportReasonDrugsHint' },
    ...(kind === 'post' ? [rumors] : []),
    { title: 'reportReasonOther', hint: `reportReasonOtherHint${suffix}` },
  ];
}
