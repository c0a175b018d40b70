import { Product } from '@/api/client/product';
import { SnsCall } from '@/api/client/sns';
import type { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { overlay } from '@/ui_kit/feedback/overlay';
import { callCountdownOf } from './CallCountdown';

/** So that a second tap doesn't pay again. */
const workOf = sessionScoped(({ reportError }) => new BlockingAction(reportError));

/** Pays for a Sparkle and begins it. False: nothing was charged, and the user knows why. */
export async function startSparkle(services: Services, duration: CallDuration): Promise<boolean> {
  const countdown = callCountdownOf(services);
  let hasTooFewSparks = false;
  const isStarted = await workOf(services).run(async () => {
    // An earlier tap may have gone through without an answer: nobody pays for two at once.
    await countdown.load();
    if (countdown.isRunning) return true;
    const bizId = `${services.currentUser.userId}_${Date.now()}`;
    const isPaid = await SnsCall.startCall(bizId, duration, () => {
      hasTooFewSparks = true;
    });
    if (isPaid) countdown.begin(duration);
    if (!hasTooFewSparks) await countdown.load();
    return isPaid || countdown.isRunning;
  });
  // For want of an answer the user may have read that it failed.
  if (isStarted) overlay.closeToast();
  if (hasTooFewSparks) void offerSparks();
  // The phone shows what it knew last until the server has told his balance anew.
  if (isStarted) void Product.getCoin();
  return isStarted ?? false;
}

async function offerSparks(): Promise<void> {
  const wantsSome = await showConfirmDialog({
    content: t('notEnoughSparks'),
    confirmText: t('recharge'),
    barrierDismissible: true,
  });
  if (wantsSome) await openNamedRoute('/me_coin_center');
}
