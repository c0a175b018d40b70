import { type RefObject, useEffect, useRef, useState } from 'react';
import { addPullListener, addWheelPullListener } from '../gestures/addPullListener';
import { pixelsPerUnit } from '../layout/units';

export type PullPhase = 'rest' | 'pulled' | 'refreshing' | 'failed';

/**
 * During a refresh, the content stays pulled down by the height of the `RefreshHeader`. In units of 1/375 of
 * the screen width.
 */
export const HEADER_HEIGHT = 63;
/** The content approaches this pull distance but never reaches it. In units of 1/375 of the screen width. */
const MAX_PULL = 160;
/** The larger this is, the less the content moves with the finger. */
const RESISTANCE = 1.6;
/** After a failed refresh, the header shows an error for this long. */
const FAILURE_SHOWN_MS = 1200;

/**
 * Pull-to-refresh by touch, mouse or wheel. Refreshes on release if the content was pulled far enough.
 * `refresh` resolves to false if it failed.
 */
export function usePullToRefresh(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  refresh: (() => Promise<boolean>) | undefined,
): PullPhase {
  const [phase, setPhase] = useState<PullPhase>('rest');
  const latestRefresh = useRef(refresh);
  latestRefresh.current = refresh;
  const isEnabled = refresh !== undefined;

  const pull = useRef<PullToRefresh>(undefined);
  useEffect(() => {
    if (!isEnabled) return;
    // Keep the same object when the page is hidden and shown again, because a refresh may still be running.
    pull.current ??= new PullToRefresh(content.current!, setPhase, () => latestRefresh.current!());
    return pull.current.listen(scroller.current!);
  }, [isEnabled, scroller, content]);
  return phase;
}

export class PullToRefresh {
  /** How far the content is moved down, in pixels. */
  private distance = 0;
  private isRefreshing = false;

  constructor(
    private readonly content: HTMLElement,
    private readonly onPhaseChange: (phase: PullPhase) => void,
    private readonly refresh: () => Promise<boolean>,
  ) {}

  /** Enables pull-to-refresh. Returns a disposer, which doesn't interrupt a running refresh. */
  listen(scroller: HTMLElement): () => void {
    const handlers = {
      canPull: () => !this.isRefreshing,
      onPull: (distance: number) => this.pull(distance),
      onRelease: () => this.release(),
    };
    const disposers = [addPullListener(scroller, handlers), addWheelPullListener(scroller, handlers)];
    return () => {
      // Do this first, because removing the listeners ends a drag, which could start a refresh.
      if (!this.isRefreshing) this.hideHeader({ isAnimated: false });
      for (const dispose of disposers) dispose();
    };
  }

  private get headerHeight() {
    return HEADER_HEIGHT * pixelsPerUnit(this.content);
  }

  private pull(fingerDistance: number) {
    const maxDistance = MAX_PULL * pixelsPerUnit(this.content);
    this.content.style.transition = 'none';
    this.moveTo(maxDistance * (1 - Math.exp(-fingerDistance / (maxDistance * RESISTANCE))));
    this.onPhaseChange('pulled');
  }

  private release() {
    if (this.distance >= this.headerHeight) void this.runRefresh();
    else this.hideHeader({ isAnimated: true });
  }

  private async runRefresh() {
    this.isRefreshing = true;
    this.onPhaseChange('refreshing');
    this.content.style.transition = '';
    this.moveTo(this.headerHeight);
    const contentHeight = this.content.scrollHeight;
    try {
      const hasSucceeded = await this.refresh();
      if (!hasSucceeded) {
        this.onPhaseChange('failed');
        await new Promise((resolve) => setTimeout(resolve, FAILURE_SHOWN_MS));
      }
    } finally {
      this.isRefreshing = false;
      // If rows were added, hide the header without an animation, because the new rows are animated.
      const hasNewRows = this.content.scrollHeight !== contentHeight;
      this.hideHeader({ isAnimated: !hasNewRows });
    }
  }

  private hideHeader({ isAnimated }: { isAnimated: boolean }) {
    this.content.style.transition = isAnimated ? '' : 'none';
    this.moveTo(0);
    this.onPhaseChange('rest');
  }

  private moveTo(distance: number) {
    this.distance = distance;
    this.content.style.transform = distance > 0 ? `translateY(${distance}px)` : '';
  }
}
