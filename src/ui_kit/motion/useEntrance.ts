import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * Moves an element into its place when it is new, once. A style sheet would do it again whenever the page or tab that
 * it is on shows anew.
 */
export function useEntrance<Shown extends Element>(
  isNew: boolean,
  from: Keyframe,
  timing: KeyframeAnimationOptions,
): RefObject<Shown | null> {
  const element = useRef<Shown>(null);
  const isThere = useRef(false);
  useLayoutEffect(() => {
    if (isNew && !isThere.current) {
      const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
      element.current!.animate([{ ...(isStill ? { opacity: 0 } : from), offset: 0 }], timing);
    }
    isThere.current = true;
  });
  return element;
}
