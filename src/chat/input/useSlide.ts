import { useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';
import type { InputPanels } from './InputPanels';

/**
 * When a panel opens or closes, the input bar and the messages above it slide to their new places: the layout changes
 * only once. Where a keyboard comes or goes in the panel's stead nothing moves. Returns the references to set.
 */
export function useSlide({ hasRoom, keyboard }: InputPanels) {
  const foot = useRef<HTMLDivElement>(null);
  const room = useRef<HTMLDivElement>(null);
  const before = useRef<{ covered: number; height: number }>(undefined);
  const { covered } = keyboard;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the room's height follows from both
  useLayoutEffect(() => {
    const { offsetHeight: height } = room.current!;
    if (before.current?.covered === covered) slide(foot.current!, height - before.current.height);
    before.current = { covered, height };
  }, [hasRoom, covered]);
  return { foot, room };
}

function slide(foot: HTMLElement, rise: number): void {
  if (rise === 0 || display.prefersLessMotion) return;
  // One that hasn't ended goes on: their ways add up.
  const options = { duration: 300, easing: 'cubic-bezier(0.25, 0.1, 0.25, 1)', composite: 'add' } as const;
  const way = { transform: [`translateY(${rise}px)`, 'translateY(0)'] };
  foot.animate(way, options);
  const messages = foot.previousElementSibling;
  messages?.animate(way, options);
  // Until they have risen the messages reach up behind the page's bar, else their upper end would come into view.
  if (rise > 0) messages?.animate({ marginTop: [`${-rise}px`, `${-rise}px`] }, options);
}
