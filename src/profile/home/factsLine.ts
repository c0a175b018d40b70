import type { GetHomepageReply } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { bodyTypeLabel, mbtiLabel, relationshipLabel, zodiacLabel } from '@/ui_kit/users/profileLabels';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';

/** "29 yrs / 181cm / 74kg / Vers / Athletic", as far as he has told. */
export function factsLine({ age, height, weight, role, bodyType }: GetHomepageReply): string {
  return [
    t('yearsOld', { x: age }),
    height && `${height}cm`,
    weight && `${weight}kg`,
    userRoleLabel(role),
    bodyTypeLabel(bodyType),
  ]
    .filter(Boolean)
    .join(' / ');
}

/** What he is like in three words. */
export const personalitySummary = ({ mbti, zodiac, relationship }: GetHomepageReply): string =>
  joined([mbtiLabel(mbti), zodiacLabel(zodiac), relationshipLabel(relationship)]);

export const joined = (parts: readonly string[]): string => parts.filter(Boolean).join('｜');
