import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * Animates a new element into its place. A CSS animation would run again each time the page or tab is hidden and
 * shown.
 */
export function useEntrance<Shown extends Element>(
  isNew: boolean,
  from: Keyframe,
  timing: KeyframeAnimationOptions,
): RefObject<Shown | null> {
  const element = useRef<Shown>(null);
  const wasRendered = useRef(false);
  useLayoutEffect(() => {
    if (isNew && !wasRendered.current) {
      const prefersReducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches;
      element.current!.animate([{ ...(prefersReducedMotion ? { opacity: 0 } : from), offset: 0 }], timing);
    }
    wasRendered.current = true;
  });
  return element;
}
