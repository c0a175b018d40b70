import { useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';
import { listAboveBar } from '../list/messageElements';
import { isAtNewest } from '../list/useListScroll';
import type { InputPanels } from './InputPanels';

/**
 * Animates the input bar and the messages when a panel opens or closes. Messages stay in place if they don't
 * fill the list, or if the user has scrolled up. When a panel and the keyboard replace each other, nothing
 * moves.
 */
export function usePanelAnimation({ reservesSpace, keyboard }: InputPanels) {
  const barRef = useRef<HTMLDivElement>(null);
  const panelAreaRef = useRef<HTMLDivElement>(null);
  const previous = useRef<{ currentHeight: number; height: number }>(undefined);
  const { currentHeight } = keyboard;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height of the panel area depends on both
  useLayoutEffect(() => {
    const { offsetHeight: height } = panelAreaRef.current!;
    if (previous.current?.currentHeight === currentHeight)
      slide(barRef.current!, height - previous.current.height);
    previous.current = { currentHeight, height };
  }, [reservesSpace, currentHeight]);
  return { barRef, panelAreaRef };
}

/**
 * Animates the bar and the messages after the panel area has grown by `rise` pixels. `rise` is negative if
 * the area has shrunk.
 */
function slide(bar: HTMLElement, rise: number): void {
  if (rise === 0 || display.prefersLessMotion) return;
  move(bar, rise, 0);
  const list = listAboveBar(bar);
  const messages = list.firstElementChild!;
  const messagesRise = measureRise(messages, list, rise);
  // Don't slide the messages if the user has scrolled up, because the browser then keeps them in place.
  const isScrolledUp = !isAtNewest(list);
  const isClosing = rise < 0;
  if (isClosing) {
    if (!isScrolledUp) move(messages, messagesRise, 0);
    return;
  }
  // Keep the list at its old height until the input bar has moved up. Otherwise, the lowest messages would
  // disappear too early.
  list.animate({ marginBottom: [`${-rise}px`, `${-rise}px`] }, { ...motion, composite: 'add' });
  move(messages, isScrolledUp ? -messagesRise : 0, -messagesRise);
}

/** Measures how far the messages have moved up. To do so, it briefly gives the list its old height. */
function measureRise(messages: Element, list: HTMLElement, panelRise: number): number {
  const newBottom = messages.getBoundingClientRect().bottom;
  list.style.marginBottom = `${-panelRise}px`;
  const oldBottom = messages.getBoundingClientRect().bottom;
  list.style.marginBottom = '';
  return oldBottom - newBottom;
}

const motion = { duration: 300, easing: 'ease' };

function move(element: Element, from: number, to: number): void {
  // Animations with `replace` stay smooth on a busy page. Use `add` only if another animation is still
  // running.
  const composite = element.getAnimations().length > 0 ? 'add' : 'replace';
  const transform = [`translateY(${from}px)`, `translateY(${to}px)`];
  element.animate({ transform }, { ...motion, composite });
}
