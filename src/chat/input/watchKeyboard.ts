import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { PhoneKeyboard } from './PhoneKeyboard';

/** Tells the keyboard's state what becomes of the window while a text is typed, before it is drawn. */
export function watchKeyboard(keyboard: PhoneKeyboard, draft: RichInputState): () => void {
  const touch = matchMedia('(pointer: coarse)').matches;
  const follow = () =>
    keyboard.onWindow({ width: innerWidth, height: innerHeight, typing: draft.focused, touch });
  follow();
  addEventListener('resize', follow);
  return () => removeEventListener('resize', follow);
}
