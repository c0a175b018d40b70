import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { InputPanels } from './InputPanels';
import { PhoneKeyboard } from './PhoneKeyboard';

const WINDOW_HEIGHT = 812;
const KEYBOARD_HEIGHT = 300;

function open({ isTouch = true } = {}) {
  const draft = new RichInputState();
  const keyboard = new PhoneKeyboard();
  const panels = new InputPanels(draft, keyboard);
  /** On a phone, an open keyboard makes the window smaller. */
  const setKeyboardOpen = (isOpen: boolean) =>
    keyboard.onWindow({
      width: 375,
      height: isOpen ? WINDOW_HEIGHT - KEYBOARD_HEIGHT : WINDOW_HEIGHT,
      isInputFocused: draft.isFocused,
      isTouch,
    });
  setKeyboardOpen(false);
  return { draft, keyboard, panels, setKeyboardOpen };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('the chat input on a phone', () => {
  it('replaces the keyboard by a panel', () => {
    const { draft, panels } = open();
    draft.focus();
    panels.toggle('emoji');
    expect(panels.panel).toBe('emoji');
    expect(draft.isFocused).toBe(false);
  });

  it('shows only one panel at a time', () => {
    const { panels } = open();
    panels.toggle('emoji');
    panels.toggle('functions');
    expect(panels.panel).toBe('functions');
  });

  it('returns to the keyboard on a second tap on the button of a panel', () => {
    const { draft, panels } = open();
    panels.toggle('emoji');
    panels.toggle('emoji');
    expect(panels.panel).toBeUndefined();
    expect(draft.isFocused).toBe(true);
  });

  it('returns to the keyboard on a tap on the text field', () => {
    const { draft, panels } = open();
    panels.toggle('emoji');
    draft.focus();
    expect(panels.panel).toBeUndefined();
    expect(draft.isFocused).toBe(true);
  });

  it('keeps a closed panel closed when the text field loses the focus', () => {
    const { draft, panels } = open();
    panels.toggle('emoji');
    draft.focus();
    draft.blur();
    expect(panels.panel).toBeUndefined();
  });

  it('stays in place when the keyboard and the panels replace each other', () => {
    const { draft, keyboard, panels, setKeyboardOpen } = open();
    const heightBelowBar = () => (panels.reservesSpace ? keyboard.lastHeight : keyboard.currentHeight);
    draft.focus();
    setKeyboardOpen(true);
    expect(heightBelowBar()).toBe(KEYBOARD_HEIGHT);
    const steps: [string, () => void][] = [
      ['the emoji panel opens', () => panels.toggle('emoji')],
      ['the keyboard has closed', () => setKeyboardOpen(false)],
      ['the user taps the text field', () => draft.focus()],
      ['the keyboard has opened', () => setKeyboardOpen(true)],
      ['some time has passed', () => vi.runAllTimers()],
      ['the functions panel opens', () => panels.toggle('functions')],
      ['the keyboard has closed again', () => setKeyboardOpen(false)],
    ];
    for (const [name, run] of steps) {
      run();
      expect(heightBelowBar(), name).toBe(KEYBOARD_HEIGHT);
    }
    panels.close();
    expect(heightBelowBar()).toBe(0);
  });

  it('moves down after a while if no on-screen keyboard replaces the panel', () => {
    const { draft, panels } = open();
    panels.toggle('emoji');
    draft.focus();
    expect(panels.reservesSpace).toBe(true);
    vi.runAllTimers();
    expect(panels.reservesSpace).toBe(false);
  });
});

describe('the chat input on a desktop', () => {
  it('keeps the focus in the text field while a panel is open', () => {
    const { draft, panels } = open({ isTouch: false });
    panels.toggle('emoji');
    panels.toggle('functions');
    expect(panels.panel).toBe('functions');
    expect(draft.isFocused).toBe(true);
  });

  it('moves down as soon as a panel closes', () => {
    const { panels } = open({ isTouch: false });
    panels.toggle('emoji');
    panels.toggle('emoji');
    expect(panels.reservesSpace).toBe(false);
  });
});
