/*
 * Turns the facts of a profile into single lines of text, dropping each part that is empty or
 * zero.
 */
import type { GetHomepageReply } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { bodyTypeLabel, mbtiLabel, relationshipLabel, zodiacLabel } from '@/ui_kit/users/profileLabels';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';

/** Returns a line such as "29 yrs / 181cm / 74kg / Vers / Athletic". Unknown facts are left out. */
export function factsLine({ age, height, weight, role, bodyType }: GetHomepageReply): string {
  // A height or weight of 0 stays 0 here instead of becoming "0cm", and `filter(Boolean)` then
  // removes it.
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

export const personalitySummary = ({ mbti, zodiac, relationship }: GetHomepageReply): string =>
  joinFacts([mbtiLabel(mbti), zodiacLabel(zodiac), relationshipLabel(relationship)]);

/**
 * For example, `['INTJ', '', 'Single']` becomes "INTJ｜Single", without a doubled separator.
 */
export const joinFacts = (parts: readonly string[]): string => parts.filter(Boolean).join('｜');
