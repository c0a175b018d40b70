import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** Asks before what the user has edited is lost. */
export const mayLeave = () =>
  showConfirmDialog({ title: t('leaveUnsavedQuestion'), confirmText: t('leave') });
