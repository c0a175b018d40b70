import type { TextKey } from '@/app/texts/texts';

export type ReportKind = 'post' | 'comment' | 'user';

export interface Reason {
  /** The report contains this text in the user's language. */
  title: TextKey;
  hint: TextKey;
  needsEvidence?: boolean;
}

/** Some hints give examples, which depend on the kind of report. */
const reasonsFor = (kind: ReportKind): (Reason | false)[] => {
  const suffix = ({ post: 'Post', comment: 'Comment', user: 'User' } as const)[kind];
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
    {
      title: 'reportReasonPortrait',
      hint: 'reportReasonPortraitHint',
      needsEvidence: kind !== 'comment',
    },
    { title: 'reportReasonPolitics', hint: 'reportReasonPoliticsHint' },
    { title: 'reportReasonDrugs', hint: 'reportReasonDrugsHint' },
    kind === 'post' && { title: 'reportReasonRumors', hint: 'reportReasonRumorsHint' },
    { title: 'reportReasonOther', hint: `reportReasonOtherHint${suffix}` },
  ];
};

export const reasonsOf = (kind: ReportKind): Reason[] =>
  reasonsFor(kind).filter((reason) => reason !== false);
