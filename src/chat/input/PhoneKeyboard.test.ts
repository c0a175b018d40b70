/*
 * Feeds `PhoneKeyboard` sequences of window states and checks which changes count as a keyboard.
 * Each test first reports the full portrait window, since later heights are measured against it.
 */
import { describe, expect, it } from 'vitest';
import { PhoneKeyboard } from './PhoneKeyboard';

const portrait = { width: 375, height: 812, isInputFocused: false, isTouch: true };

describe('PhoneKeyboard', () => {
  it('determines the keyboard’s height from how much the window shrinks', () => {
    const keyboard = new PhoneKeyboard();
    keyboard.onWindow(portrait);
    keyboard.onWindow({ ...portrait, isInputFocused: true, height: 512 });
    expect(keyboard.currentHeight).toBe(300);
    keyboard.onWindow(portrait);
    expect(keyboard.currentHeight).toBe(0);
    expect(keyboard.lastHeight).toBe(300);
  });

  // Split screen leaves 412 pixels missing, but the field isn't focused. The rotation leaves 437
  // missing with the field focused, but there the width differs.
  it.each([
    ['split screen', { height: 400 }],
    ['a rotation', { width: 812, height: 375, isInputFocused: true }],
  ])('doesn’t mistake %s for a keyboard', (_, changes) => {
    const keyboard = new PhoneKeyboard();
    keyboard.onWindow(portrait);
    keyboard.onWindow({ ...portrait, ...changes });
    expect(keyboard.currentHeight).toBe(0);
  });

  it('doesn’t remember the height of a suggestion bar that appears instead of the keyboard', () => {
    const keyboard = new PhoneKeyboard();
    keyboard.onWindow(portrait);
    // 812 - 767 = 45 pixels: enough to count as the current height, but below the minimum of 150
    // for `lastHeight`.
    keyboard.onWindow({ ...portrait, isInputFocused: true, height: 767 });
    expect(keyboard.currentHeight).toBe(45);
    expect(keyboard.lastHeight).toBeUndefined();
  });
});
