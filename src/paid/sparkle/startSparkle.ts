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

/** Prevents a double tap from paying twice. */
const blockingActionOf = sessionScoped(({ reportError }) => new BlockingAction(reportError));

/**
 * Pays for a Sparkle (a paid promotion of the user's profile) and starts it. Resolves to false if nothing was
 * charged, after telling the user why.
 */
export async function startSparkle(services: Services, duration: CallDuration): Promise<boolean> {
  const countdown = callCountdownOf(services);
  let hasTooFewSparks = false;
  const isStarted = await blockingActionOf(services).run(async () => {
    // An earlier attempt may have succeeded although its response was lost. Don't charge the user twice.
    await countdown.load();
    if (countdown.isRunning) return true;
    const bizId = `${services.currentUser.userId}_${Date.now()}`;
    const isPaid = await SnsCall.startCall(bizId, duration, () => {
      hasTooFewSparks = true;
    });
    if (isPaid) countdown.start(duration);
    if (!hasTooFewSparks) await countdown.load();
    return isPaid || countdown.isRunning;
  });
  if (hasTooFewSparks) void offerToBuySparks();
  if (!isStarted) return false;
  // Remove the error toast. It appears if the response was lost, even though the Sparkle has started.
  overlay.closeToast();
  // Loads the new balance and updates it on the screen.
  void Product.getCoin();
  return true;
}

async function offerToBuySparks(): Promise<void> {
  const wantsSome = await showConfirmDialog({
    content: t('notEnoughSparks'),
    confirmText: t('recharge'),
    barrierDismissible: true,
  });
  if (wantsSome) await openNamedRoute('/me_coin_center');
}
