import type { ReactNode } from 'react';
import { navigator } from '@/app/navigation/Navigator';

interface BarrierDialogOptions {
  /** Whether a tap beside it closes it. */
  barrierDismissible?: boolean;
  /** Whether the system's back button closes it. */
  closesOnBack?: boolean;
}

/**
 * Opens content at the bottom edge above everything else. Answers with what `useClose` closes it with, and with
 * nothing when the barrier or the back button does.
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
