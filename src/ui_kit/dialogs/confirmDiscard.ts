import { useCallback } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer, useLeaveHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** Asks before what the user has edited is lost. */
export const confirmDiscard = () =>
  showConfirmDialog({ title: t('leaveUnsavedQuestion'), confirmText: t('leave') });

/** As long as something made on this page would be lost, whatever leads away from it asks first: a banner, say. */
export function useConfirmDiscard(wouldLose: boolean): void {
  const layer = useLayer();
  const ask = useCallback(async () => {
    if (await confirmDiscard()) navigator.close(layer);
  }, [layer]);
  useLeaveHandler(wouldLose ? ask : undefined);
}
