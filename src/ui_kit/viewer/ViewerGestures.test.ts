/*
 * Checks that the arrow keys turn slides only if nothing else has handled the key press. The stage
 * is a mock that records the requested indexes, so no layout is needed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Viewer } from './Viewer';
import { ViewerGestures } from './ViewerGestures';
import type { ViewerStage } from './ViewerStage';

beforeEach(() => {
  // Plain event targets are enough here, because the gestures only add listeners and the test
  // dispatches the key itself.
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
});
afterEach(() => void vi.unstubAllGlobals());

it.each([
  ['turns to the next slide', { isHandled: false, turnedTo: [1] }],
  ['doesn’t turn to another slide if a progress bar has handled the key', { isHandled: true, turnedTo: [] }],
])('the right arrow key %s', (_, { isHandled, turnedTo }) => {
  const turnTo = vi.fn();
  const viewer = new Viewer([{ url: 'a.mp4' }, { url: 'b.mp4' }], 0, () => {});
  new ViewerGestures(new EventTarget() as HTMLElement, viewer, { turnTo } as unknown as ViewerStage);
  // Without `cancelable`, `preventDefault` would have no effect and the handled case would turn to
  // slide 1.
  const press = Object.assign(new Event('keydown', { cancelable: true }), { key: 'ArrowRight' });
  if (isHandled) press.preventDefault();
  document.dispatchEvent(press);
  expect(turnTo.mock.calls.flat()).toEqual(turnedTo);
});
