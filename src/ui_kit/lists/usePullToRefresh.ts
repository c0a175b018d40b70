import { type RefObject, useEffect, useRef, useState } from 'react';
import { addDragListener } from '../gestures/addDragListener';
import { pixelsPerUnit } from '../layout/units';

export type PullPhase = 'rest' | 'pulled' | 'refreshing' | 'failed';

/** In design units. The content stays pulled down by this much during a refresh, to show the header. */
const HEADER_HEIGHT = 63;
/** In design units. Resistance grows with the distance, so that the content never quite gets this far. */
const MAX_PULL = 160;
/** Browsers don't report the end of a wheel gesture. It counts as released after this long without an event. */
const WHEEL_END_MS = 120;
/** How long the header shows a failure. Without it, users would think that the list is up to date. */
const FAILURE_SHOWN_MS = 1200;

/**
 * Pull-to-refresh by touch, mouse or wheel. Refreshes on release if the content was pulled far enough. `refresh`
 * resolves to false if it failed.
 */
export function usePullToRefresh(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  refresh: (() => Promise<boolean>) | undefined,
): PullPhase {
  const [phase, setPhase] = useState<PullPhase>('rest');
  const latest = useRef(refresh);
  latest.current = refresh;
  const enabled = refresh !== undefined;

  useEffect(() => {
    const [view, pulled] = [scroller.current, content.current];
    if (!enabled || !view || !pulled) return;
    const pull = new Pull(view, pulled, setPhase, () => latest.current!());
    return () => pull.stop();
  }, [enabled, scroller, content]);
  return phase;
}

class Pull {
  private distance = 0;
  private refreshing = false;
  private readonly stopDrags: () => void;
  private readonly listeners = new AbortController();
  private wheelDistance = 0;
  private wheelStartedAtTop = false;
  private wheelTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly scroller: HTMLElement,
    private readonly content: HTMLElement,
    private readonly onPhaseChange: (phase: PullPhase) => void,
    private readonly refresh: () => Promise<boolean>,
  ) {
    this.stopDrags = addDragListener(scroller, {
      onStart: ({ x, y }) => !this.refreshing && this.atTop && y > Math.abs(x),
      onMove: ({ y }) => this.pullTo(y),
      onEnd: () => this.release(),
    });
    scroller.addEventListener('wheel', this.onWheel, { signal: this.listeners.signal, passive: true });
  }

  stop() {
    this.stopDrags();
    this.listeners.abort();
    clearTimeout(this.wheelTimer);
    this.moveTo(0);
  }

  private get atTop() {
    return this.scroller.scrollTop <= 0;
  }

  private pullTo(fingerDistance: number) {
    const end = MAX_PULL * pixelsPerUnit(this.content);
    this.content.style.transition = 'none';
    this.moveTo(end * (1 - Math.exp(-Math.max(fingerDistance, 0) / (end * 1.6))));
    this.onPhaseChange('pulled');
  }

  private release() {
    if (this.distance >= HEADER_HEIGHT * pixelsPerUnit(this.content)) void this.run();
    else this.close();
  }

  private async run() {
    this.refreshing = true;
    this.onPhaseChange('refreshing');
    this.content.style.transition = '';
    this.moveTo(HEADER_HEIGHT * pixelsPerUnit(this.content));
    const height = this.content.scrollHeight;
    try {
      if (!(await this.refresh())) {
        this.onPhaseChange('failed');
        await new Promise((resolve) => setTimeout(resolve, FAILURE_SHOWN_MS));
      }
    } finally {
      this.refreshing = false;
      // Added rows have their own entrance animation, so the header disappears at once. Otherwise it slides away.
      this.close(this.content.scrollHeight === height);
    }
  }

  private close(isAnimated = true) {
    this.content.style.transition = isAnimated ? '' : 'none';
    this.moveTo(0);
    this.onPhaseChange('rest');
  }

  private moveTo(distance: number) {
    this.distance = distance;
    this.content.style.transform = distance > 0 ? `translateY(${distance}px)` : '';
  }

  /** A wheel gesture that started further down stops at the top. Only the next one pulls the content. */
  private readonly onWheel = ({ deltaY }: WheelEvent) => {
    if (this.refreshing) return;
    if (this.wheelTimer === undefined) this.wheelStartedAtTop = this.atTop;
    clearTimeout(this.wheelTimer);
    this.wheelTimer = setTimeout(() => this.endWheel(), WHEEL_END_MS);
    if (!this.wheelStartedAtTop || !this.atTop) return;
    this.wheelDistance = Math.max(this.wheelDistance - deltaY, 0);
    if (this.wheelDistance > 0) this.pullTo(this.wheelDistance);
  };

  private endWheel() {
    this.wheelTimer = undefined;
    if (this.wheelDistance > 0) this.release();
    this.wheelDistance = 0;
  }
}
