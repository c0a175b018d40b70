import { type RefObject, useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';
import { isAtNewest } from './useListScroll';

/** New messages push the others up: they all slide to their new places. Takes the element below the newest one. */
export function useArrivals(end: RefObject<HTMLElement | null>, newest: string | undefined): void {
  const before = useRef<{ newest?: string; room: number }>({ room: 0 });
  useLayoutEffect(() => {
    const all = end.current!.parentElement!;
    /** What lies below a message. */
    const roomBelow = (number: string | undefined) => {
      const row = number && all.querySelector(`[data-testid="message_bubble_${number}"]`);
      return row ? all.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom : undefined;
    };
    const room = roomBelow(before.current.newest);
    const rise = room === undefined ? 0 : room - before.current.room;
    before.current = { newest, room: roomBelow(newest) ?? 0 };
    if (rise <= 0 || display.prefersLessMotion || !isAtNewest(all.parentElement!)) return;
    // One that hasn't ended goes on: their ways add up.
    const options = { duration: 250, easing: 'cubic-bezier(0.25, 0.1, 0.25, 1)', composite: 'add' } as const;
    all.animate({ transform: [`translateY(${rise}px)`, 'translateY(0)'] }, options);
  }, [end, newest]);
}
