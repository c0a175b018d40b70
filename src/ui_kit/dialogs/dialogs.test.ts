import { describe, expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { showConfirmDialog } from './showConfirmDialog';
import { showRoundedBottomSheet } from './showRoundedBottomSheet';
import { showTipDialog } from './showTipDialog';

// The bottom layer of the stack never closes, so the dialogs need a page below them.
void navigator.openLayer({ kind: 'page', view: () => null });

const closesOnTapOutside = () => navigator.top!.barrierDismissible;

function closesOnBack(): boolean {
  const dialog = navigator.top!;
  navigator.back();
  const hasClosed = dialog.isClosed;
  navigator.close(dialog);
  return hasClosed;
}

describe.each([
  ['showTipDialog', (barrierDismissible?: boolean) => showTipDialog('Up to date', { barrierDismissible })],
  ['showConfirmDialog', (barrierDismissible?: boolean) => showConfirmDialog({ barrierDismissible })],
])('%s', (_, showDialog) => {
  it.each([
    { barrierDismissible: undefined, closedBy: 'only a tap outside', onTapOutside: true, onBack: false },
    {
      barrierDismissible: true,
      closedBy: 'a tap outside and the back button',
      onTapOutside: true,
      onBack: true,
    },
    {
      barrierDismissible: false,
      closedBy: 'neither a tap outside nor the back button',
      onTapOutside: false,
      onBack: false,
    },
  ])(
    'with `barrierDismissible: $barrierDismissible`, $closedBy can close the dialog',
    ({ barrierDismissible, onTapOutside, onBack }) => {
      void showDialog(barrierDismissible);
      expect(closesOnTapOutside()).toBe(onTapOutside);
      expect(closesOnBack()).toBe(onBack);
    },
  );
});

describe('showConfirmDialog', () => {
  it.each([
    { button: 'confirm', closeResult: true, isConfirmed: true },
    { button: 'cancel', closeResult: undefined, isConfirmed: false },
  ])('resolves to $isConfirmed if the user taps $button', async ({ closeResult, isConfirmed }) => {
    const answer = showConfirmDialog();
    navigator.close(undefined, closeResult);
    expect(await answer).toBe(isConfirmed);
  });
});

describe('showRoundedBottomSheet', () => {
  it('resolves to the result with which its content closes the sheet', async () => {
    const picked = showRoundedBottomSheet<string>('a sheet');
    navigator.close(undefined, 'camera');
    expect(await picked).toBe('camera');
  });

  it('resolves to undefined if the user closes the sheet with the back button', async () => {
    const picked = showRoundedBottomSheet<string>('a sheet');
    expect(closesOnBack()).toBe(true);
    expect(await picked).toBeUndefined();
  });
});
