import { type DragHandlers, DragRecognizer } from './DragRecognizer';

/** Reports drags on an element, by touch or mouse. Returns a disposer. */
export function addDragListener(element: HTMLElement, handlers: DragHandlers): () => void {
  const listeners = new AbortController();
  const recognizer = new DragRecognizer(handlers);
  listenToTouch(element, recognizer, listeners.signal);
  listenToMouse(element, recognizer, listeners.signal);
  return () => {
    recognizer.cancel();
    listeners.abort();
  };
}

function listenToTouch(element: HTMLElement, recognizer: DragRecognizer, signal: AbortSignal): void {
  const onMove = (event: TouchEvent) => {
    const { clientX, clientY } = event.touches[0]!;
    recognizer.move(event, clientX, clientY);
  };
  const onEnd = (event: TouchEvent) => {
    if (event.type === 'touchend') recognizer.release();
    else recognizer.cancel();
  };
  // If the touched element is removed from the page, its events no longer bubble up to `element`. So listen on
  // the touched element as well. Adding the same function again on the next touch has no effect.
  const ifRemoved = (listener: (event: TouchEvent) => void) => (event: TouchEvent) => {
    if (!element.contains(event.target as Node)) listener(event);
  };
  const onMoveIfRemoved = ifRemoved(onMove);
  const onEndIfRemoved = ifRemoved(onEnd);
  const onStart = (event: TouchEvent) => {
    const { touches } = event;
    if (touches.length === 1) recognizer.press(touches[0]!.clientX, touches[0]!.clientY);
    else recognizer.cancel();
    const target = event.target as HTMLElement;
    target.addEventListener('touchmove', onMoveIfRemoved, { signal, passive: false });
    target.addEventListener('touchend', onEndIfRemoved, { signal });
    target.addEventListener('touchcancel', onEndIfRemoved, { signal });
  };
  element.addEventListener('touchstart', onStart, { signal, passive: true });
  element.addEventListener('touchmove', onMove, { signal, passive: false });
  element.addEventListener('touchend', onEnd, { signal });
  element.addEventListener('touchcancel', onEnd, { signal });
}

function listenToMouse(element: HTMLElement, recognizer: DragRecognizer, signal: AbortSignal): void {
  const onDown = ({ pointerType, button, target, clientX, clientY }: PointerEvent) => {
    const isMainButton = pointerType !== 'touch' && button === 0;
    if (isMainButton && !isSelectable(target as Element)) recognizer.press(clientX, clientY);
  };
  const onMove = (event: PointerEvent) => {
    if (event.pointerType === 'touch') return;
    // Browsers send no `pointerup` if the button is released over a menu or another window.
    if (event.buttons === 0) recognizer.cancel();
    else recognizer.move(event, event.clientX, event.clientY);
    if (recognizer.isDragging) element.setPointerCapture(event.pointerId);
  };
  const onUp = (event: PointerEvent) => {
    if (event.pointerType === 'touch') return;
    const hasEndedDrag = event.type === 'pointerup' ? recognizer.release() : recognizer.cancel();
    if (hasEndedDrag) swallowClick(element);
  };
  element.addEventListener('pointerdown', onDown, { signal });
  element.addEventListener('pointermove', onMove, { signal });
  // Listen on `window`, because the mouse may be released outside the element before the pointer is captured.
  window.addEventListener('pointerup', onUp, { signal });
  window.addEventListener('pointercancel', onUp, { signal });
}

/** Whether the user can select text in the element by dragging the mouse. */
const isSelectable = (element: Element) =>
  element.closest('input, textarea, [contenteditable]') !== null ||
  getComputedStyle(element).userSelect === 'text';

/** Suppresses the click event that follows a drag with the mouse. */
function swallowClick(element: HTMLElement) {
  const swallow = (event: MouseEvent) => {
    event.stopPropagation();
    event.preventDefault();
  };
  element.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => element.removeEventListener('click', swallow, { capture: true }));
}
