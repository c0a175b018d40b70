import { type RefObject, useEffect } from 'react';
import { openMenuOnLongPress } from '@/ui_kit/gestures/addLongPressListener';
import type { ChatModel } from '../model/ChatModel';

/** In pixels and milliseconds: a finger that did less has tapped. */
const [TOUCH_SLOP, TAP] = [5, 300];

/** A tap or a drag on the messages turns the user's attention to them. A finger that rests opens a message's menu. */
export function useListTouches(chat: ChatModel, view: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const list = view.current!;
    const listening = new AbortController();
    let start: { x: number; y: number; time: number } | undefined;
    const on = (
      event: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel' | 'contextmenu',
      act: (e: PointerEvent) => void,
    ) => list.addEventListener(event, act, { passive: true, signal: listening.signal });
    const turn = () => {
      start = undefined;
      chat.onListTouched();
    };
    on('pointerdown', ({ clientX: x, clientY: y, timeStamp: time, button }) => {
      start = button === 0 ? { x, y, time } : undefined;
    });
    on('pointermove', ({ clientX, clientY }) => {
      if (start && Math.hypot(clientX - start.x, clientY - start.y) > TOUCH_SLOP) turn();
    });
    const end = ({ timeStamp }: PointerEvent) => {
      if (start && timeStamp - start.time < TAP) turn();
      start = undefined;
    };
    on('pointerup', end);
    // The browser has taken the finger to scroll.
    on('pointercancel', end);
    // It has rested and opened the menu: a finger that trembles now means nothing.
    on('contextmenu', () => {
      start = undefined;
    });
    const stopRests = openMenuOnLongPress(list);
    return () => {
      stopRests();
      listening.abort();
    };
  }, [chat, view]);
}
