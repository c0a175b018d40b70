import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { InputPanels } from './InputPanels';
import { PhoneKeyboard } from './PhoneKeyboard';

const FULL = 812;

/** An input bar on a phone whose keyboard, when it is up, leaves a lower window. */
function open({ touch = true } = {}) {
  const draft = new RichInputState();
  const keyboard = new PhoneKeyboard();
  const panels = new InputPanels(draft, keyboard);
  const windowIs = (height: number, width = 375) =>
    keyboard.onWindow({ width, height, typing: draft.focused, touch });
  windowIs(FULL);
  return { draft, keyboard, panels, windowIs };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('shows one of keyboard, emoji and functions, or none', () => {
  const { draft, panels } = open();
  panels.toggle('emoji');
  panels.toggle('functions');
  expect([panels.panel, draft.focused]).toEqual(['functions', false]);
  panels.toggle('functions');
  expect([panels.panel, draft.focused]).toEqual([undefined, true]);
  panels.toggle('emoji');
  expect([panels.panel, draft.focused]).toEqual(['emoji', false]);
  // A tap into the text.
  draft.focus();
  expect(panels.panel).toBeUndefined();
  draft.blur();
  expect(panels.panel).toBeUndefined();
});

it('keeps the height below the text while keyboard and panels take turns', () => {
  const { draft, keyboard, panels, windowIs } = open();
  const below = () => keyboard.covered + (panels.hasRoom ? (keyboard.height ?? 0) - keyboard.covered : 0);
  draft.focus();
  windowIs(FULL - 300);
  const heights = [below()];
  const turns = [
    () => panels.toggle('emoji'),
    () => windowIs(FULL),
    () => draft.focus(),
    () => windowIs(FULL - 300),
    () => vi.runAllTimers(),
    () => panels.toggle('functions'),
    () => windowIs(FULL),
  ];
  for (const turn of turns) {
    turn();
    heights.push(below());
  }
  expect(new Set(heights)).toEqual(new Set([300]));
  panels.close();
  expect(below()).toBe(0);
});

it('gives the room back when no keyboard comes: at once on a desktop, soon on a phone with keys', () => {
  const desktop = open({ touch: false });
  desktop.panels.toggle('emoji');
  desktop.panels.toggle('emoji');
  expect(desktop.panels.hasRoom).toBe(false);

  const phone = open();
  phone.panels.toggle('emoji');
  phone.draft.focus();
  expect(phone.panels.hasRoom).toBe(true);
  vi.runAllTimers();
  expect(phone.panels.hasRoom).toBe(false);
});

it('lets real keys type on while a panel is open', () => {
  const { draft, panels } = open({ touch: false });
  panels.toggle('emoji');
  expect([panels.panel, draft.focused]).toEqual(['emoji', true]);
  panels.toggle('functions');
  expect([panels.panel, draft.focused]).toEqual(['functions', true]);
});

it('takes no other change of the window for a keyboard', () => {
  const { draft, keyboard, windowIs } = open();
  // Half of the screen goes to another app.
  windowIs(400);
  expect(keyboard.covered).toBe(0);
  draft.focus();
  windowIs(150);
  expect(keyboard.covered).toBe(250);
  // The phone is turned.
  windowIs(375, 812);
  expect(keyboard.covered).toBe(0);
  // A bar of suggestions is too low for a panel.
  windowIs(330, 812);
  expect([keyboard.covered, keyboard.height]).toEqual([45, 250]);
});
