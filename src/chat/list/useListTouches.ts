import { type RefObject, useEffect } from 'react';
import { openMenuOnLongPress } from '@/ui_kit/gestures/addLongPressListener';
import type { ChatModel } from '../model/ChatModel';

const MIN_DRAG_PX = 5;
const MAX_TAP_MS = 300;

/**
 * Reports taps and drags on the message list to the chat. A long press opens the menu of a message instead.
 */
export function useListTouches(chat: ChatModel, listRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const list = listRef.current!;
    const listeners = new AbortController();
    let start: { x: number; y: number; time: number } | undefined;
    const on = (
      event: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel' | 'contextmenu',
      listener: (e: PointerEvent) => void,
    ) => list.addEventListener(event, listener, { passive: true, signal: listeners.signal });
    const report = () => {
      start = undefined;
      chat.onListTouched();
    };
    on('pointerdown', ({ clientX: x, clientY: y, timeStamp: time, button }) => {
      start = button === 0 ? { x, y, time } : undefined;
    });
    on('pointermove', ({ clientX, clientY }) => {
      if (start && Math.hypot(clientX - start.x, clientY - start.y) > MIN_DRAG_PX) report();
    });
    const end = ({ timeStamp }: PointerEvent) => {
      if (start && timeStamp - start.time < MAX_TAP_MS) report();
      start = undefined;
    };
    on('pointerup', end);
    // Browsers send `pointercancel` instead of `pointerup` when they start to scroll.
    on('pointercancel', end);
    // The long press has opened a menu. Don't let small movements of the finger close it.
    on('contextmenu', () => {
      start = undefined;
    });
    const stopLongPresses = openMenuOnLongPress(list);
    return () => {
      stopLongPresses();
      listeners.abort();
    };
  }, [chat, listRef]);
}
