import { type RefObject, useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';

/**
 * Animates an element into its place when it is first rendered. A CSS animation would run again each time the
 * page or tab is hidden and shown.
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
      const firstFrame = display.prefersLessMotion ? { opacity: 0 } : from;
      element.current!.animate([{ ...firstFrame, offset: 0 }], timing);
    }
    wasRendered.current = true;
  });
  return element;
}
