import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { showTipDialog } from './showTipDialog';

/** Tells the user what is restricted until when; only its button closes it. */
export function showBanNotice({ reason, endTime }: BanInfoItem): Promise<void> {
  const message = t('featureRestrictedUntil', {
    x: reason || t('termsViolated'),
    y: endTime || '2099-12-31',
  });
  return showTipDialog(message, { title: t('featureRestricted'), barrierDismissible: false });
}
