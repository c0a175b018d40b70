import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { PhoneKeyboard } from './PhoneKeyboard';

/** Updates `keyboard` when the size of the window changes. Returns a disposer. */
export function watchKeyboard(keyboard: PhoneKeyboard, input: RichInputState): () => void {
  const isTouch = matchMedia('(pointer: coarse)').matches;
  const update = () =>
    keyboard.onWindow({ width: innerWidth, height: innerHeight, isInputFocused: input.isFocused, isTouch });
  update();
  addEventListener('resize', update);
  return () => removeEventListener('resize', update);
}
