import { navigator } from '@/app/navigation/Navigator';
import { ConfirmDialog } from './ConfirmDialog';

export interface ConfirmDialogOptions {
  title?: string;
  content?: string;
  confirmText?: string;
  cancelText?: string;
  /** In place of closing: the dialog then stays until this closes it. */
  onConfirm?: () => void;
  onCancel?: () => void;
  radius?: number;
  /** By default a tap beside the dialog closes it and the back button does not; `true` lets both. */
  barrierDismissible?: boolean;
}

/** A card in the middle with Cancel and Confirm. Answers whether it was confirmed. */
export async function showConfirmDialog(options: ConfirmDialogOptions = {}): Promise<boolean> {
  const { barrierDismissible, ...shown } = options;
  const result = await navigator.openLayer({
    kind: 'dialog',
    view: ConfirmDialog,
    props: shown,
    barrierCloses: barrierDismissible ?? true,
    backCloses: barrierDismissible ?? false,
  });
  return result === true;
}
