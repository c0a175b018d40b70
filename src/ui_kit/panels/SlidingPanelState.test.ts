import { describe, expect, it } from 'vitest';
import { SlidingPanelState } from './SlidingPanelState';

describe('SlidingPanelState.endDrag', () => {
  it.each([
    { result: 'closes', drag: 'a fast swipe to the left', position: 0.1, speed: -400, isOpen: false },
    { result: 'stays open', drag: 'a fast swipe to the right', position: 0.9, speed: 400, isOpen: true },
    { result: 'stays open', drag: 'a slow drag over 40%', position: 0.4, speed: -100, isOpen: true },
    { result: 'closes', drag: 'a slow drag over 60%', position: 0.6, speed: 100, isOpen: false },
    { result: 'stays open', drag: 'a swipe that has not moved it', position: 0, speed: -400, isOpen: true },
  ])('$result after $drag', ({ position, speed, isOpen }) => {
    const drawer = new SlidingPanelState();
    drawer.showPanel();
    drawer.endDrag(position, speed);
    expect(drawer.isOpen).toBe(isOpen);
  });
});

describe('SlidingPanelState.toggle', () => {
  it('opens a closed drawer and closes an open one', () => {
    const drawer = new SlidingPanelState();
    drawer.toggle();
    expect(drawer.isOpen).toBe(true);
    drawer.toggle();
    expect(drawer.isOpen).toBe(false);
  });

  it.each([
    { position: 0.8, nearer: 'closed', isOpen: true },
    { position: 0.2, nearer: 'open', isOpen: false },
  ])(
    'treats a moving drawer as $nearer at $position, from 0 (open) to 1 (closed)',
    ({ position, isOpen }) => {
      const drawer = new SlidingPanelState();
      drawer.isOpen = isOpen;
      drawer.getPosition = () => position;
      drawer.toggle();
      expect(drawer.isOpen).toBe(isOpen);
    },
  );
});
