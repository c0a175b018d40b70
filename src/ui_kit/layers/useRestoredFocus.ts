import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

const TEXT_FIELD = 'input, textarea, [contenteditable], iframe';

/**
 * Moves the focus into the topmost layer, for users of keyboards and screen readers. When the layers above
 * have closed, returns the focus to the element that had it before.
 */
export function useRestoredFocus(layer: RefObject<HTMLElement | null>, isTopmost: boolean) {
  const lastFocused = useRef<HTMLElement>(null);
  const hadFocusRing = useRef(false);

  useLayoutEffect(() => {
    if (!isTopmost) return;
    return () => {
      lastFocused.current = document.activeElement as HTMLElement | null;
      hadFocusRing.current = lastFocused.current?.matches(':focus-visible') ?? false;
    };
  }, [isTopmost]);

  useEffect(() => {
    const box = layer.current!;
    const focus = (element: HTMLElement | null) => {
      // A text field isn't focused, because that would open the phone's keyboard.
      if (!element || !box.contains(element) || element.matches(TEXT_FIELD)) return;
      // Without `focusVisible`, a tapped element could get a focus ring after the user has typed something.
      element.focus({ preventScroll: true, focusVisible: hadFocusRing.current });
    };
    const hasFocus = () => box.contains(document.activeElement);
    if (!isTopmost) return;
    if (!hasFocus()) focus(lastFocused.current);
    if (!hasFocus()) focus(box);
  }, [layer, isTopmost]);
}
