import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { showTipDialog } from './showTipDialog';

let shown: Promise<void> | undefined;

/**
 * Tells the user what is restricted until when; only its button closes it. Whoever tapped again while the server was
 * asked reads it once.
 */
export function showBanNotice({ reason, endTime }: BanInfoItem): Promise<void> {
  const message = t('featureRestrictedUntil', {
    x: reason || t('termsViolated'),
    y: endTime || '2099-12-31',
  });
  shown ??= showTipDialog(message, { title: t('featureRestricted'), barrierDismissible: false }).finally(
    () => {
      shown = undefined;
    },
  );
  return shown;
}
