import type { ReactNode } from 'react';
import { navigator } from '@/app/navigation/Navigator';

interface BarrierDialogOptions {
  /** Whether a tap outside closes the sheet. */
  barrierDismissible?: boolean;
  closesOnBack?: boolean;
}

/**
 * Opens a sheet at the bottom of the screen. Resolves to the result with which the content closes the sheet,
 * or to undefined if the user taps outside or goes back.
 */
export function showBarrierDialog<Result>(
  content: ReactNode,
  { barrierDismissible = true, closesOnBack = true }: BarrierDialogOptions = {},
): Promise<Result | undefined> {
  const result = navigator.openLayer({
    kind: 'sheet',
    view: Content,
    props: { content },
    barrierDismissible,
    closesOnBack,
  });
  return result as Promise<Result | undefined>;
}

function Content({ content }: { content?: ReactNode }) {
  return content;
}
