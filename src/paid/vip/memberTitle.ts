import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';

/** How the app addresses the user. For members, it includes their level if that is above 1. */
export function memberTitle({ isVip, profile }: Services['currentUser']): string {
  const { vipLevel } = profile;
  return isVip ? t('dearVip', { x: vipLevel > 1 ? t('vipLevel', { x: vipLevel }) : '' }) : t('dearUser');
}
