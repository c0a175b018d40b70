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
    { barrierDismissible: undefined, onTapOutside: true, onBack: false },
    { barrierDismissible: true, onTapOutside: true, onBack: true },
    { barrierDismissible: false, onTapOutside: false, onBack: false },
  ])(
    'with barrierDismissible: $barrierDismissible closes on a tap outside: $onTapOutside, on back: $onBack',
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
  it('resolves to the result that its content closes it with', async () => {
    const picked = showRoundedBottomSheet<string>('a sheet');
    navigator.close(undefined, 'camera');
    expect(await picked).toBe('camera');
  });

  it('closes on back and resolves to undefined', async () => {
    const picked = showRoundedBottomSheet<string>('a sheet');
    expect(closesOnBack()).toBe(true);
    expect(await picked).toBeUndefined();
  });
});
