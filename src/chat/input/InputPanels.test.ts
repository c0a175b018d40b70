/*
 * Checks how `InputPanels` switches between the keyboard and the panels, on touch screens and on
 * desktops. Real `RichInputState` and `PhoneKeyboard` objects are used, and only the window size
 * and the clock are simulated. Focus changes reach the panels through their reaction to
 * `input.isFocused`.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { InputPanels } from './InputPanels';
import { PhoneKeyboard } from './PhoneKeyboard';

const WINDOW_HEIGHT = 812;
/**
 * Must be at least 150, or `PhoneKeyboard` wouldn't remember it as `lastHeight`.
 */
const KEYBOARD_HEIGHT = 300;

function open({ isTouch = true } = {}) {
  const input = new RichInputState();
  // A separate instance replaces the shared `phoneKeyboard`, so that no heights carry over between
  // tests.
  const keyboard = new PhoneKeyboard();
  const panels = new InputPanels(input, keyboard);
  /** On a phone, an open keyboard makes the window smaller. */
  const setKeyboardOpen = (isOpen: boolean) =>
    keyboard.onWindow({
      width: 375,
      height: isOpen ? WINDOW_HEIGHT - KEYBOARD_HEIGHT : WINDOW_HEIGHT,
      isInputFocused: input.isFocused,
      isTouch,
    });
  // This first call sets `keyboard.exists` and records 812 as the height without a keyboard.
  // Without it, the phone tests would behave like a desktop.
  setKeyboardOpen(false);
  return { input, keyboard, panels, setKeyboardOpen };
}

// Closing a panel starts a 600 ms timer, which the tests must be able to run on demand.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('the chat input on a phone', () => {
  it('closes the keyboard when the emoji panel opens', () => {
    const { input, panels } = open();
    input.focus();
    panels.toggle('emoji');
    expect(panels.panel).toBe('emoji');
    expect(input.isFocused).toBe(false);
  });

  it('closes the emoji panel when another panel opens', () => {
    const { panels } = open();
    panels.toggle('emoji');
    panels.toggle('functions');
    expect(panels.panel).toBe('functions');
  });

  // The second tap finds the mode already at `emoji`, so the mode becomes `openingKeyboard`, which
  // counts as no panel, and the field gets the focus.
  it('reopens the keyboard when the user taps the emoji button a second time', () => {
    const { input, panels } = open();
    panels.toggle('emoji');
    panels.toggle('emoji');
    expect(panels.panel).toBeUndefined();
    expect(input.isFocused).toBe(true);
  });

  it('replaces the emoji panel with the keyboard when the user taps the text field', () => {
    const { input, panels } = open();
    panels.toggle('emoji');
    input.focus();
    expect(panels.panel).toBeUndefined();
    expect(input.isFocused).toBe(true);
  });

  // The reaction acts only when focus is gained, so the blur doesn't bring the panel back.
  it('keeps the emoji panel closed when the text field loses the focus', () => {
    const { input, panels } = open();
    panels.toggle('emoji');
    input.focus();
    input.blur();
    expect(panels.panel).toBeUndefined();
  });

  it('stays at the same height when the emoji panel replaces the keyboard', () => {
    const { input, keyboard, panels, setKeyboardOpen } = open();
    // A panel takes the keyboard's last known height, so both put the bar at the same level.
    const heightBelowBar = () => (panels.reservesSpace ? keyboard.lastHeight : keyboard.currentHeight);
    // The focus has to come first, because `PhoneKeyboard` takes a smaller window for a keyboard
    // only if the field is focused or a keyboard is already open.
    input.focus();
    setKeyboardOpen(true);
    expect(heightBelowBar()).toBe(KEYBOARD_HEIGHT);
    // The order matters: the keyboard opens before the timers run. At that point the reserved
    // space ends, and `currentHeight`, again 812 - 512 = 300, takes over from `lastHeight`.
    const steps: [string, () => void][] = [
      ['the emoji panel opens', () => panels.toggle('emoji')],
      ['the keyboard has closed', () => setKeyboardOpen(false)],
      ['the user taps the text field', () => input.focus()],
      ['the keyboard has opened', () => setKeyboardOpen(true)],
      ['some time has passed', () => vi.runAllTimers()],
      ['the functions panel opens', () => panels.toggle('functions')],
      ['the keyboard has closed again', () => setKeyboardOpen(false)],
    ];
    for (const [name, run] of steps) {
      run();
      expect(heightBelowBar(), name).toBe(KEYBOARD_HEIGHT);
    }
    // The keyboard closed in the last step, so without a panel nothing is left below the bar.
    panels.close();
    expect(heightBelowBar()).toBe(0);
  });

  // The window never shrinks here, so only the timeout can end the reserved space.
  it('moves to the bottom of the screen if the on-screen keyboard doesn’t open', () => {
    const { input, panels } = open();
    panels.toggle('emoji');
    input.focus();
    expect(panels.reservesSpace).toBe(true);
    vi.runAllTimers();
    expect(panels.reservesSpace).toBe(false);
  });
});

describe('the chat input on a desktop', () => {
  // Without an on-screen keyboard, `toggle` focuses the field, and the reaction to that focus
  // leaves the panel open.
  it('keeps the focus in the text field while the emoji panel is open', () => {
    const { input, panels } = open({ isTouch: false });
    panels.toggle('emoji');
    panels.toggle('functions');
    expect(panels.panel).toBe('functions');
    expect(input.isFocused).toBe(true);
  });

  // No timers are run: on a desktop the mode goes straight to `text`, without `openingKeyboard`.
  it('moves to the bottom of the window as soon as the emoji panel closes', () => {
    const { panels } = open({ isTouch: false });
    panels.toggle('emoji');
    panels.toggle('emoji');
    expect(panels.reservesSpace).toBe(false);
  });
});
