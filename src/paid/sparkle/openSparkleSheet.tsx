import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { callCountdownOf } from './CallCountdown';
import { SparkleActivatedDialog, SparkleStatusDialog } from './SparkleDialogs';
import { StartSparkleSheet } from './StartSparkleSheet';

const dialog = { kind: 'dialog', barrierDismissible: false } as const;
const ACTIVATED_DIALOG_DELAY_MS = 1000;

/** Prevents a second tap from opening a second sheet while the status is loading. */
const blockingActionOf = sessionScoped(({ reportError }) => new BlockingAction(reportError));

/**
 * Shows the results of the user's running Sparkle (a paid promotion of their profile), or offers to start one
 * if none is running.
 */
export async function openSparkleSheet(services: Services): Promise<void> {
  const countdown = callCountdownOf(services);
  if (!countdown.callInfo) await blockingActionOf(services).run(countdown.load);
  if (countdown.isRunning) {
    // Update the numbers of views and visitors while the dialog is open.
    void countdown.load();
    await navigator.openLayer({ kind: 'dialog', view: SparkleStatusDialog });
  } else if (countdown.canStart) {
    await offerSparkle();
  }
}

async function offerSparkle(): Promise<void> {
  const hasStarted = await navigator.openLayer({ ...dialog, view: StartSparkleSheet });
  if (!hasStarted) return;
  const showActivated = () => navigator.openLayer({ ...dialog, view: SparkleActivatedDialog });
  setTimeout(showActivated, ACTIVATED_DIALOG_DELAY_MS);
}
