import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { showTipDialog } from './showTipDialog';

/** Shown as the end date of a permanent ban. */
const NO_END = '2099-12-31';

let openNotice: Promise<void> | undefined;

/** Explains why and until when a feature is restricted. Shows only one notice at a time. */
export function showBanNotice({ reason, endTime }: BanInfoItem): Promise<void> {
  const message = t('featureRestrictedUntil', {
    x: reason || t('termsViolated'),
    y: endTime || NO_END,
  });
  openNotice ??= showTipDialog(message, {
    title: t('featureRestricted'),
    barrierDismissible: false,
  }).finally(() => {
    openNotice = undefined;
  });
  return openNotice;
}
