import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';

/** Returns how the app addresses the user. For members, the text includes their level if it is above 1. */
export function memberTitle({ isVip, profile }: Services['currentUser']): string {
  if (!isVip) return t('dearUser');
  const { vipLevel } = profile;
  const level = vipLevel > 1 ? t('vipLevel', { x: vipLevel }) : '';
  return t('dearVip', { x: level });
}
