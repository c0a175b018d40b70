import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';

/** Returns a greeting for the user. For members above level 1, the greeting includes their level. */
export function memberTitle({ isVip, profile }: Services['currentUser']): string {
  if (!isVip) return t('dearUser');
  const { vipLevel } = profile;
  const level = vipLevel > 1 ? t('vipLevel', { x: vipLevel }) : '';
  return t('dearVip', { x: level });
}
