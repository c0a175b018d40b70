import { navigator } from '@/app/navigation/Navigator';
import { TipDialog } from './TipDialog';

export interface TipDialogOptions {
  title?: string;
  buttonText?: string;
  /** In place of closing: the dialog then stays until this closes it. */
  onPressed?: () => void;
  /** By default a tap beside the dialog closes it and the back button does not; `true` lets both. */
  barrierDismissible?: boolean;
}

/** A card in the middle with one button. */
export async function showTipDialog(message?: string, options: TipDialogOptions = {}): Promise<void> {
  const { barrierDismissible, ...shown } = options;
  await navigator.openLayer({
    kind: 'dialog',
    view: TipDialog,
    props: { message, ...shown },
    barrierCloses: barrierDismissible ?? true,
    backCloses: barrierDismissible ?? false,
  });
}
