import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { PhoneKeyboard } from './PhoneKeyboard';

/** Passes the size of the window on to `keyboard`. Returns a disposer. */
export function watchKeyboard(keyboard: PhoneKeyboard, input: RichInputState): () => void {
  const isTouch = matchMedia('(pointer: coarse)').matches;
  const update = () =>
    keyboard.onWindow({ width: innerWidth, height: innerHeight, isInputFocused: input.isFocused, isTouch });
  update();
  addEventListener('resize', update);
  return () => removeEventListener('resize', update);
}
