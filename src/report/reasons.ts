import type { TextKey } from '@/app/texts/texts';

/** What can be reported by choosing a reason. */
export type ReportKind = 'post' | 'comment' | 'user';

export interface Reason {
  /** Also what the back end calls it, in the language that the user reads. */
  title: TextKey;
  hint: TextKey;
  needsEvidence?: boolean;
}

/** Where hints name examples, these fit what is reported. */
const reasonsFor = (kind: ReportKind): (Reason | false)[] => {
  const end = ({ post: 'Post', comment: 'Comment', user: 'User' } as const)[kind];
  return [
    { title: 'reportReasonFraud', hint: `reportReasonFraudHint${end}` },
    {
      title: 'reportReasonInsult',
      hint: kind === 'comment' ? 'reportReasonInsultHintComment' : 'reportReasonInsultHint',
    },
    { title: 'reportReasonSexual', hint: 'reportReasonSexualHint' },
    { title: 'reportReasonMoney', hint: 'reportReasonMoneyHint' },
    { title: 'reportReasonSpam', hint: `reportReasonSpamHint${end}` },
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
    { title: 'reportReasonOther', hint: `reportReasonOtherHint${end}` },
  ];
};

export const reasonsOf = (kind: ReportKind): Reason[] =>
  reasonsFor(kind).filter((reason) => reason !== false);
