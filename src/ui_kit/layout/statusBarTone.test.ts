/*
 * Checks that withdrawing removes exactly one request, even if another has the same tone.
 */
import { expect, it } from 'vitest';
import { statusBarTones } from './statusBarTone';

it('the status bar keeps the tone of the top page when a page with the same tone below it closes', () => {
  const withdrawBottom = statusBarTones.request('light');
  const withdrawMiddle = statusBarTones.request('theme');
  const withdrawTop = statusBarTones.request('light');
  withdrawBottom();
  expect(statusBarTones.current).toBe('light');
  withdrawTop();
  expect(statusBarTones.current).toBe('theme');
  // `statusBarTones` is shared, so the last request must go too.
  withdrawMiddle();
});
