/*
 * Checks which toast copyWithToast leaves on the shared overlay when the clipboard write succeeds
 * or rejects, with the browser globals stubbed.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { t } from '@/app/texts/texts';
import { overlay } from '../feedback/overlay';
import { copyWithToast } from './copyWithToast';

afterEach(() => {
  // The overlay outlives a test, so a toast left open could satisfy the next case.
  overlay.closeToast();
  vi.unstubAllGlobals();
});

it.each([
  ['shows the message once the text is on the clipboard', async () => {}, () => '小满'],
  [
    'shows an error if the browser refuses to copy',
    () => Promise.reject(new Error()),
    () => t('errorOccurred'),
  ],
])('copying a text %s', async (_, writeText, expectedToast) => {
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  vi.stubGlobal('document', Object.assign(new EventTarget(), { execCommand: () => false }));
  await copyWithToast('小满', '小满');
  expect(overlay.toast?.text).toBe(expectedToast());
});
