import { useCallback } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer, useLeaveHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from './showConfirmDialog';

/** Asks whether the user wants to leave the page and lose unsaved changes. */
export const confirmDiscard = () =>
  showConfirmDialog({ title: t('leaveUnsavedQuestion'), confirmText: t('leave') });

/**
 * Asks for confirmation before the user leaves this page with unsaved changes, by the back button or in any
 * other way, such as a tap on a notification banner. Calls `onDiscard` before the page closes.
 */
export function useConfirmDiscard(hasChanges: boolean, onDiscard?: () => void): void {
  const layer = useLayer();
  const confirmAndClose = useCallback(async () => {
    if (!(await confirmDiscard())) return;
    onDiscard?.();
    navigator.close(layer);
  }, [layer, onDiscard]);
  useLeaveHandler(hasChanges ? confirmAndClose : undefined);
}
