import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';

/** Returns the form of address for the user. For members above level 1, it includes the level. */
export function memberTitle({ isVip, profile }: Services['currentUser']): string {
  if (!isVip) return t('dearUser');
  const { vipLevel } = profile;
  const level = vipLevel > 1 ? t('vipLevel', { x: vipLevel }) : '';
  return t('dearVip', { x: level });
}
