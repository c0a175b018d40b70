import type { ReactNode } from 'react';
import { RoundedSheet } from './RoundedSheet';
import { showBarrierDialog } from './showBarrierDialog';

/** The app's bottom sheet: as wide as the screen, as tall as its content, its upper corners round. */
export function showRoundedBottomSheet<Result>(
  content: ReactNode,
  { radius = 20 }: { radius?: number } = {},
): Promise<Result | undefined> {
  return showBarrierDialog<Result>(<RoundedSheet radius={radius}>{content}</RoundedSheet>);
}
