import { expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { showConfirmDialog } from './showConfirmDialog';
import { showRoundedBottomSheet } from './showRoundedBottomSheet';
import { showTipDialog } from './showTipDialog';

/** A page below, since the last layer of a stack never closes. */
void navigator.openLayer({ kind: 'page', view: () => null });

const closedByBack = () => {
  const { top } = navigator;
  navigator.back();
  return top!.isClosed;
};

it.each([
  ['a tip', (barrierDismissible?: boolean) => showTipDialog('Up to date', { barrierDismissible })],
  ['a question', (barrierDismissible?: boolean) => showConfirmDialog({ barrierDismissible })],
])('%s closes on back only when it was said to be dismissible, and beside it unless forbidden', (_, show) => {
  const rules = [undefined, true, false].map((dismissible) => {
    void show(dismissible);
    const layer = navigator.top!;
    const rule = { barrier: layer.barrierDismissible, back: closedByBack() };
    navigator.close(layer);
    return rule;
  });
  expect(rules).toEqual([
    { barrier: true, back: false },
    { barrier: true, back: true },
    { barrier: false, back: false },
  ]);
});

it('answers with what a sheet or a question was closed with', async () => {
  const picked = showRoundedBottomSheet<string>('a sheet');
  navigator.close(undefined, 'camera');
  expect(await picked).toBe('camera');

  const left = showRoundedBottomSheet<string>('a sheet');
  expect(closedByBack()).toBe(true);
  expect(await left).toBeUndefined();

  const confirmed = showConfirmDialog();
  navigator.close(undefined, true);
  const cancelled = showConfirmDialog();
  navigator.close();
  expect([await confirmed, await cancelled]).toEqual([true, false]);
});
