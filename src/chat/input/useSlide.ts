import { useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';
import { isAtNewest } from '../list/useListScroll';
import type { InputPanels } from './InputPanels';

/**
 * When a panel opens or closes, the input bar and the messages above it slide to their new places. Few messages stay
 * where they are, and so do those that somebody has scrolled back to. Where a keyboard comes or goes in the panel's
 * stead nothing moves. Returns the references to set.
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
  move(foot, rise, 0);
  const body = foot.previousElementSibling as HTMLElement;
  const messages = body.querySelector('[role="log"] > *');
  if (!messages) return;
  const end = () => messages.getBoundingClientRect().bottom;
  const now = end();
  body.style.marginBottom = `${-rise}px`;
  const moved = end() - now;
  body.style.marginBottom = '';
  // The browser keeps in place what was scrolled back to.
  const isKept = !isAtNewest(messages.parentElement!);
  if (rise < 0) {
    if (!isKept) move(messages, moved, 0);
  } else {
    // The list keeps its height until the bar has risen over its lower end: nothing is cut off before.
    body.animate({ marginBottom: [`${-rise}px`, `${-rise}px`] }, { ...motion, composite: 'add' });
    move(messages, isKept ? -moved : 0, -moved);
  }
}

const motion = { duration: 300, easing: 'ease' };

function move(element: Element, from: number, to: number): void {
  // A way that hasn't ended goes on: both add up. A single one stays smooth however busy the page is.
  const composite = element.getAnimations().length > 0 ? 'add' : 'replace';
  const transform = [`translateY(${from}px)`, `translateY(${to}px)`];
  element.animate({ transform }, { ...motion, composite });
}
