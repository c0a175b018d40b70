import { expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { showConfirmDialog } from './showConfirmDialog';
import { showRoundedBottomSheet } from './showRoundedBottomSheet';
import { showTipDialog } from './showTipDialog';

// The bottom layer of the stack never closes, so the dialogs need a page below them.
void navigator.openLayer({ kind: 'page', view: () => null });

const closesOnBack = () => {
  const { top } = navigator;
  navigator.back();
  return top!.isClosed;
};

it.each([
  ['showTipDialog', (barrierDismissible?: boolean) => showTipDialog('Up to date', { barrierDismissible })],
  ['showConfirmDialog', (barrierDismissible?: boolean) => showConfirmDialog({ barrierDismissible })],
])(
  '%s closes on a tap outside unless barrierDismissible is false, and on back only if it is true',
  (_, show) => {
    const results = [undefined, true, false].map((dismissible) => {
      void show(dismissible);
      const layer = navigator.top!;
      const result = { onTapOutside: layer.barrierDismissible, onBack: closesOnBack() };
      navigator.close(layer);
      return result;
    });
    expect(results).toEqual([
      { onTapOutside: true, onBack: false },
      { onTapOutside: true, onBack: true },
      { onTapOutside: false, onBack: false },
    ]);
  },
);

it('showRoundedBottomSheet resolves to the value that the sheet closes with, and to undefined on back', async () => {
  const picked = showRoundedBottomSheet<string>('a sheet');
  navigator.close(undefined, 'camera');
  expect(await picked).toBe('camera');

  const dismissed = showRoundedBottomSheet<string>('a sheet');
  expect(closesOnBack()).toBe(true);
  expect(await dismissed).toBeUndefined();
});

it('showConfirmDialog resolves to whether the user confirmed', async () => {
  const confirmed = showConfirmDialog();
  navigator.close(undefined, true);
  const cancelled = showConfirmDialog();
  navigator.close();
  expect([await confirmed, await cancelled]).toEqual([true, false]);
});
