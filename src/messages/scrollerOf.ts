import { display } from '@/device/display';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import type { ListScroller } from './MessagesController';

/** A list on the screen, as its controller moves it. */
export function scrollerOf(view: HTMLElement): ListScroller {
  return {
    get place() {
      return view.scrollTop / pixelsPerUnit(view);
    },
    get furthest() {
      return (view.scrollHeight - view.clientHeight) / pixelsPerUnit(view);
    },
    scrollTo(place) {
      const behavior = display.prefersLessMotion ? 'instant' : 'smooth';
      view.scrollTo({ top: place * pixelsPerUnit(view), behavior });
    },
  };
}
