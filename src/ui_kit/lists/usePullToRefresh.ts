import { type RefObject, useEffect, useRef, useState } from 'react';
import { followDrags } from '../gestures/followDrags';
import { pixelsPerUnit } from '../layout/units';

export type PullPhase = 'rest' | 'pulled' | 'refreshing' | 'failed';

/** Where the content rests while it refreshes, in design units: it shows the header. */
const HEADER_HEIGHT = 63;
/** The further the content is pulled, the harder it holds; this far, in design units, it never comes. */
const MAX_PULL = 160;
/** A wheel tells no end: after so long without a turn it is let go. */
const WHEEL_ENDS = 120;
/** In ms: whoever has pulled in vain would else take what stands there for the newest. */
const FAILURE_SHOWN = 1200;

/**
 * Pulls the content of a scroller down at its top with a finger, a mouse or a wheel, and refreshes on release. `refresh`
 * answers whether that has worked.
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
    const [view, moved] = [scroller.current, content.current];
    if (!enabled || !view || !moved) return;
    const pull = new Pull(view, moved, setPhase, () => latest.current!());
    return () => pull.stop();
  }, [enabled, scroller, content]);
  return phase;
}

class Pull {
  private distance = 0;
  private refreshing = false;
  private readonly stopDrags: () => void;
  private readonly listening = new AbortController();
  private wheeled = 0;
  private wheelStartedAtTop = false;
  private wheelTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly scroller: HTMLElement,
    private readonly content: HTMLElement,
    private readonly tell: (phase: PullPhase) => void,
    private readonly refresh: () => Promise<boolean>,
  ) {
    this.stopDrags = followDrags(scroller, {
      begins: ({ x, y }) => !this.refreshing && this.atTop && y > Math.abs(x),
      moves: ({ y }) => this.pullTo(y),
      ends: () => this.release(),
    });
    scroller.addEventListener('wheel', this.turn, { signal: this.listening.signal, passive: true });
  }

  stop() {
    this.stopDrags();
    this.listening.abort();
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
    this.tell('pulled');
  }

  private release() {
    if (this.distance >= HEADER_HEIGHT * pixelsPerUnit(this.content)) void this.run();
    else this.rest();
  }

  private async run() {
    this.refreshing = true;
    this.tell('refreshing');
    this.content.style.transition = '';
    this.moveTo(HEADER_HEIGHT * pixelsPerUnit(this.content));
    const height = this.content.scrollHeight;
    try {
      if (!(await this.refresh())) {
        this.tell('failed');
        await new Promise((resolve) => setTimeout(resolve, FAILURE_SHOWN));
      }
    } finally {
      this.refreshing = false;
      // New rows take the header's place at once: they have their own way in. Otherwise the header closes.
      this.rest(this.content.scrollHeight === height);
    }
  }

  private rest(glides = true) {
    this.content.style.transition = glides ? '' : 'none';
    this.moveTo(0);
    this.tell('rest');
  }

  private moveTo(distance: number) {
    this.distance = distance;
    this.content.style.transform = distance > 0 ? `translateY(${distance}px)` : '';
  }

  /** A turn that scrolled here from further down ends at the top; only the next one pulls. */
  private readonly turn = ({ deltaY }: WheelEvent) => {
    if (this.refreshing) return;
    if (this.wheelTimer === undefined) this.wheelStartedAtTop = this.atTop;
    clearTimeout(this.wheelTimer);
    this.wheelTimer = setTimeout(() => this.endWheel(), WHEEL_ENDS);
    if (!this.wheelStartedAtTop || !this.atTop) return;
    this.wheeled = Math.max(this.wheeled - deltaY, 0);
    if (this.wheeled > 0) this.pullTo(this.wheeled);
  };

  private endWheel() {
    this.wheelTimer = undefined;
    if (this.wheeled > 0) this.release();
    this.wheeled = 0;
  }
}
