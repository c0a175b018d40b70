import { SnsCall } from '@/api/client/sns';
import type { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';
import { callCountdownOf } from './CallCountdown';

/** Pays for a Sparkle and begins it. False: nothing was charged, and the user knows why. */
export async function startSparkle(services: Services, duration: CallDuration): Promise<boolean> {
  const countdown = callCountdownOf(services);
  let hasTooFewSparks = false;
  showLoading();
  try {
    // An earlier tap may have gone through without an answer: nobody pays for two at once.
    await countdown.load();
    if (countdown.isRunning) return true;
    const isStarted = await SnsCall.startCall(
      `${services.currentUser.userId}_${Date.now()}`,
      duration,
      () => {
        hasTooFewSparks = true;
      },
    );
    if (isStarted) await countdown.load();
    return isStarted;
  } finally {
    hideLoading();
    if (hasTooFewSparks) void offerSparks();
  }
}

async function offerSparks(): Promise<void> {
  const wantsSome = await showConfirmDialog({
    content: t('notEnoughSparks'),
    confirmText: t('recharge'),
    barrierDismissible: true,
  });
  if (wantsSome) await openNamedRoute('/me_coin_center');
}
