/*
 * Adapts an HTML element to `ListScroller`, whose offsets are in layout units. At 2 pixels per
 * unit, a `scrollTop` of 300 reads as 150, and `scrollTo(150)` returns there.
 */
import { display } from '@/device/display';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import type { ListScroller } from './MessagesController';

export function scrollerOf(view: HTMLElement): ListScroller {
  return {
    get offset() {
      return view.scrollTop / pixelsPerUnit(view);
    },
    get maxOffset() {
      return (view.scrollHeight - view.clientHeight) / pixelsPerUnit(view);
    },
    scrollTo(offset) {
      const behavior = display.prefersLessMotion ? 'instant' : 'smooth';
      view.scrollTo({ top: offset * pixelsPerUnit(view), behavior });
    },
  };
}
