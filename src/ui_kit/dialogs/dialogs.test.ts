/*
 * Checks how the dialogs close and what their promises resolve to, using the real `navigator`
 * without rendering anything. The tests share its stack of layers, so each one closes the dialog
 * it opened before the next begins.
 */
import { describe, expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { showConfirmDialog } from './showConfirmDialog';
import { showRoundedBottomSheet } from './showRoundedBottomSheet';
import { showTipDialog } from './showTipDialog';

// The bottom layer of the stack never closes, so the dialogs need a page below them.
void navigator.openLayer({ kind: 'page', view: () => null });

const closesOnTapOutside = () => navigator.top!.barrierDismissible;

/**
 * Presses back and tells whether that closed the top layer. The result is read before the cleanup,
 * which closes the dialog in any case and would otherwise make it always true.
 */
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
    [
      'closes on a tap outside, but not on the back button, by default',
      { barrierDismissible: undefined, onTapOutside: true, onBack: false },
    ],
    [
      'closes on a tap outside and on the back button if `barrierDismissible` is true',
      { barrierDismissible: true, onTapOutside: true, onBack: true },
    ],
    [
      'ignores a tap outside and the back button if `barrierDismissible` is false',
      { barrierDismissible: false, onTapOutside: false, onBack: false },
    ],
  ])('%s', (_, { barrierDismissible, onTapOutside, onBack }) => {
    // Not awaited, because the promise settles only when the dialog closes. The tap check has to
    // come first, since `closesOnBack` removes the dialog from the top of the stack.
    void showDialog(barrierDismissible);
    expect(closesOnTapOutside()).toBe(onTapOutside);
    expect(closesOnBack()).toBe(onBack);
  });
});

describe('showConfirmDialog', () => {
  it.each([
    [true, 'confirms', true],
    [false, 'cancels', undefined],
  ])('resolves to %s if the user %s', async (isConfirmed, _, closeResult) => {
    const answer = showConfirmDialog();
    // With no layer given, this closes the top one, here the dialog. A close result of undefined
    // stands for cancelling and has to come out as false.
    navigator.close(undefined, closeResult);
    expect(await answer).toBe(isConfirmed);
  });
});

describe('showRoundedBottomSheet', () => {
  it('resolves to the user’s choice in the sheet', async () => {
    // The promise is kept and awaited only after the close, as awaiting it here would never
    // finish.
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
