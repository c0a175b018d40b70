/*
 * Checks how the drawer settles after a drag and which way `toggle` turns it, with and without a
 * measured position.
 */
import { describe, expect, it } from 'vitest';
import { SlidingPanelState } from './SlidingPanelState';

describe('SlidingPanelState.endDrag', () => {
  // Speeds are compared with `DRAWER_WIDTH`, 299: at 400 the sign decides, at 100 the position
  // does, so 0.4 stays open and 0.6 closes. Position 0 returns before either check.
  it.each([
    ['closes a drawer after a fast swipe to the left', { position: 0.1, speed: -400, isOpen: false }],
    ['reopens a drawer after a fast swipe to the right', { position: 0.9, speed: 400, isOpen: true }],
    [
      'leaves a drawer open after a slow drag over 40% of its width',
      { position: 0.4, speed: -100, isOpen: true },
    ],
    ['closes a drawer after a slow drag over 60% of its width', { position: 0.6, speed: 100, isOpen: false }],
    ['leaves a drawer open after a swipe that hasn’t moved it', { position: 0, speed: -400, isOpen: true }],
  ])('%s', (_, { position, speed, isOpen }) => {
    const drawer = new SlidingPanelState();
    drawer.showPanel();
    drawer.endDrag(position, speed);
    expect(drawer.isOpen).toBe(isOpen);
  });
});

describe('SlidingPanelState.toggle', () => {
  // Nothing is connected here, so `toggle` takes 1 for closed and 0 for open.
  it('opens a closed drawer and closes an open drawer', () => {
    const drawer = new SlidingPanelState();
    drawer.toggle();
    expect(drawer.isOpen).toBe(true);
    drawer.toggle();
    expect(drawer.isOpen).toBe(false);
  });

  it.each([
    ['opens a moving drawer that is nearly closed', { position: 0.8, isOpen: true }],
    ['closes a moving drawer that is nearly open', { position: 0.2, isOpen: false }],
  ])('%s', (_, { position, isOpen }) => {
    const drawer = new SlidingPanelState();
    // The start value equals the expected one: `toggle` must follow the position, 0.8 to open,
    // instead of flipping `isOpen`.
    drawer.isOpen = isOpen;
    drawer.connect(() => position);
    drawer.toggle();
    expect(drawer.isOpen).toBe(isOpen);
  });
});
