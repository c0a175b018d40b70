import { expect, it } from 'vitest';
import { SlidingPanelState } from './SlidingPanelState';

it.each([
  ['a quick swipe to the left hides it wherever it is', 0.1, -400, false],
  ['a quick swipe to the right shows it', 0.9, 400, true],
  ['a slow finger leaves it at the nearer end', 0.4, -100, true],
  ['a slow finger leaves it at the nearer end', 0.6, 100, false],
  ['a finger that never moved it changes nothing', 0, -400, true],
])('%s (at %d, %d a second)', (_, position, speed, shown) => {
  const drawer = new SlidingPanelState();
  drawer.showPanel();
  drawer.letGo(position, speed);
  expect(drawer.shown).toBe(shown);
});

it('turns round by where the drawer is, not by where it was going', () => {
  const drawer = new SlidingPanelState();
  drawer.toggle();
  expect(drawer.shown).toBe(true);
  drawer.measure = () => 0.8;
  drawer.toggle();
  expect(drawer.shown).toBe(true);
  drawer.measure = () => 0.2;
  drawer.toggle();
  expect(drawer.shown).toBe(false);
});
