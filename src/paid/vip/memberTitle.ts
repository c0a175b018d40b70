import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';

/** How the app addresses its user: members by their level, from the second on. */
export function memberTitle({ isVip, profile }: Services['currentUser']): string {
  const { vipLevel } = profile;
  return isVip ? t('dearVip', { x: vipLevel > 1 ? t('vipLevel', { x: vipLevel }) : '' }) : t('dearUser');
}
