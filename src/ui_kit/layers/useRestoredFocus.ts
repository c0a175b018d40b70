import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

const TEXT_FIELD = 'input, textarea, [contenteditable], iframe';

/**
 * Returns the focus to where it was in a layer when the layers above it have closed, for users of keyboards and
 * screen readers. A new layer gets the focus itself.
 */
export function useRestoredFocus(
  layer: RefObject<HTMLElement | null>,
  isTopmost: boolean,
  isLoaded: boolean,
) {
  const lastFocused = useRef<Element>(null);
  const hadFocusRing = useRef(false);

  useLayoutEffect(() => {
    if (!isTopmost) return;
    return () => {
      lastFocused.current = document.activeElement;
      hadFocusRing.current = document.activeElement?.matches(':focus-visible') ?? false;
    };
  }, [isTopmost]);
  useEffect(() => {
    if (!isTopmost || !isLoaded) return;
    for (const next of [lastFocused.current, layer.current] as (HTMLElement | null)[]) {
      if (layer.current?.contains(document.activeElement)) return;
      // The element may have been removed. A text field isn't focused, because that would open the phone's keyboard.
      if (layer.current?.contains(next) && !next?.matches(TEXT_FIELD))
        // Without `focusVisible`, an element that was tapped would get a ring if the user has typed since.
        next?.focus({ preventScroll: true, focusVisible: hadFocusRing.current });
    }
  }, [layer, isTopmost, isLoaded]);
}
