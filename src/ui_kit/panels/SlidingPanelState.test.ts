import { expect, it } from 'vitest';
import { SlidingPanelState } from './SlidingPanelState';

it.each([
  ['closes after a fast swipe to the left', { position: 0.1, speed: -400 }, false],
  ['stays open after a fast swipe to the right', { position: 0.9, speed: 400 }, true],
  ['stays open after a slow drag over less than half of its width', { position: 0.4, speed: -100 }, true],
  ['closes after a slow drag over more than half of its width', { position: 0.6, speed: 100 }, false],
  ['stays open if a swipe has not moved it', { position: 0, speed: -400 }, true],
])('SlidingPanelState %s', (_, { position, speed }, isOpen) => {
  const drawer = new SlidingPanelState();
  drawer.showPanel();
  drawer.endDrag(position, speed);
  expect(drawer.isOpen).toBe(isOpen);
});

it('SlidingPanelState.toggle opens or closes the drawer by its current position during an animation', () => {
  const drawer = new SlidingPanelState();
  drawer.toggle();
  expect(drawer.isOpen).toBe(true);
  drawer.getPosition = () => 0.8;
  drawer.toggle();
  expect(drawer.isOpen).toBe(true);
  drawer.getPosition = () => 0.2;
  drawer.toggle();
  expect(drawer.isOpen).toBe(false);
});
