import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { InputPanels } from './InputPanels';
import { PhoneKeyboard } from './PhoneKeyboard';

const FULL_HEIGHT = 812;

/** `resize` changes the height of the window, as an opening keyboard does. */
function open({ isTouch = true } = {}) {
  const draft = new RichInputState();
  const keyboard = new PhoneKeyboard();
  const panels = new InputPanels(draft, keyboard);
  const resize = (height: number, width = 375) =>
    keyboard.onWindow({ width, height, isInputFocused: draft.isFocused, isTouch });
  resize(FULL_HEIGHT);
  return { draft, keyboard, panels, resize };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('the chat input shows at most one of the keyboard, the emoji panel and the functions panel', () => {
  const { draft, panels } = open();
  panels.toggle('emoji');
  panels.toggle('functions');
  expect([panels.panel, draft.isFocused]).toEqual(['functions', false]);
  panels.toggle('functions');
  expect([panels.panel, draft.isFocused]).toEqual([undefined, true]);
  panels.toggle('emoji');
  expect([panels.panel, draft.isFocused]).toEqual(['emoji', false]);
  // The user taps the text field.
  draft.focus();
  expect(panels.panel).toBeUndefined();
  draft.blur();
  expect(panels.panel).toBeUndefined();
});

it('the chat input stays in place when the keyboard and the panels replace each other', () => {
  const { draft, keyboard, panels, resize } = open();
  const below = () => {
    const { currentHeight, lastHeight = 0 } = keyboard;
    return currentHeight + (panels.reservesSpace ? lastHeight - currentHeight : 0);
  };
  draft.focus();
  resize(FULL_HEIGHT - 300);
  const heights = [below()];
  const turns = [
    () => panels.toggle('emoji'),
    () => resize(FULL_HEIGHT),
    () => draft.focus(),
    () => resize(FULL_HEIGHT - 300),
    () => vi.runAllTimers(),
    () => panels.toggle('functions'),
    () => resize(FULL_HEIGHT),
  ];
  for (const turn of turns) {
    turn();
    heights.push(below());
  }
  expect(new Set(heights)).toEqual(new Set([300]));
  panels.close();
  expect(below()).toBe(0);
});

it('the chat input moves down when a panel closes and no on-screen keyboard opens', () => {
  const desktop = open({ isTouch: false });
  desktop.panels.toggle('emoji');
  desktop.panels.toggle('emoji');
  expect(desktop.panels.reservesSpace).toBe(false);

  const phone = open();
  phone.panels.toggle('emoji');
  phone.draft.focus();
  expect(phone.panels.reservesSpace).toBe(true);
  vi.runAllTimers();
  expect(phone.panels.reservesSpace).toBe(false);
});

it('the text field keeps the focus while a panel is open on a desktop', () => {
  const { draft, panels } = open({ isTouch: false });
  panels.toggle('emoji');
  expect([panels.panel, draft.isFocused]).toEqual(['emoji', true]);
  panels.toggle('functions');
  expect([panels.panel, draft.isFocused]).toEqual(['functions', true]);
});

it('PhoneKeyboard ignores split screen, rotation and the height of suggestion bars', () => {
  const { draft, keyboard, resize } = open();
  // Split screen.
  resize(400);
  expect(keyboard.currentHeight).toBe(0);
  draft.focus();
  resize(150);
  expect(keyboard.currentHeight).toBe(250);
  // Landscape.
  resize(375, 812);
  expect(keyboard.currentHeight).toBe(0);
  // A suggestion bar doesn't change the height for panels.
  resize(330, 812);
  expect([keyboard.currentHeight, keyboard.lastHeight]).toEqual([45, 250]);
});
