import { addDragListener } from './addDragListener';

interface PullHandlers {
  /** By default, every pull is accepted. */
  canStart?(): boolean;
  /** `distance` is how far the finger has moved down, in pixels. */
  onPull(distance: number): void;
  onRelease(): void;
}

/** Reports when the user pulls a scroller's content down beyond its top. Returns a disposer. */
export function addPullListener(scroller: HTMLElement, handlers: PullHandlers): () => void {
  const { canStart = () => true, onPull, onRelease } = handlers;
  return addDragListener(scroller, {
    onStart: ({ x, y }) => scroller.scrollTop <= 0 && y > Math.abs(x) && canStart(),
    onMove: ({ y }) => onPull(Math.max(y, 0)),
    onEnd: onRelease,
  });
}
