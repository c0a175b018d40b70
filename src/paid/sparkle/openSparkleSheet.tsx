import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { callCountdownOf } from './CallCountdown';
import { SparkleActivatedDialog, SparkleStatusDialog } from './SparkleDialogs';
import { StartSparkleSheet } from './StartSparkleSheet';

const dialog = { kind: 'dialog', barrierDismissible: false } as const;
const ANNOUNCED_AFTER = 1000;

/** On a slow line a second tap opens no second sheet. */
const workOf = sessionScoped(({ reportError }) => new BlockingAction(reportError));

/** How the user's Sparkle does; while none runs, a choice of new ones. */
export async function openSparkleSheet(services: Services): Promise<void> {
  const countdown = callCountdownOf(services);
  if (!countdown.callInfo) await workOf(services).run(countdown.load);
  if (countdown.isRunning) {
    // Its figures have grown since.
    void countdown.load();
    await navigator.openLayer({ kind: 'dialog', view: SparkleStatusDialog });
  } else if (countdown.canStart && (await navigator.openLayer({ ...dialog, view: StartSparkleSheet }))) {
    setTimeout(() => void navigator.openLayer({ ...dialog, view: SparkleActivatedDialog }), ANNOUNCED_AFTER);
  }
}
