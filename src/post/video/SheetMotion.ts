import { reaction } from 'mobx';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import type { VideoPostController } from './VideoPostController';

/** The sheet closes if less than this share of it is visible when the user lets go. */
const MIN_OPEN_SHARE = 0.6;
/** In pixels per second. A faster downward swipe closes the sheet. */
const CLOSING_SPEED = 700;
/** While the sheet is open, the video is never larger than this share of its normal size. */
const MAX_VIDEO_SCALE = 0.95;

/**
 * Slides the comments sheet up and down. While the sheet is open, the video shrinks and moves into the space
 * above it. The user can close the sheet by dragging it down.
 */
export class SheetMotion {
  constructor(
    private readonly page: VideoPostController,
    private readonly sheet: HTMLElement,
    /** The root element of `VideoStage`. */
    private readonly stage: HTMLElement,
  ) {}

  /** Returns a disposer. */
  start(): () => void {
    const stopReaction = reaction(() => this.page.areCommentsOpen, this.settle, { fireImmediately: true });
    // The positions are in pixels, so they must be updated when the phone is rotated.
    const resized = new ResizeObserver(this.settle);
    resized.observe(this.stage);
    const stopDragging = this.closeOnDrag();
    return () => {
      stopReaction();
      resized.disconnect();
      stopDragging();
    };
  }

  private readonly settle = () => this.move(this.page.areCommentsOpen ? 1 : 0);

  private closeOnDrag(): () => void {
    const { page, sheet } = this;
    return addDragListener(sheet, {
      onStart: ({ x, y }, target) => y > Math.abs(x) && !isScrolled(target, sheet),
      onMove: ({ y }) => this.move(1 - Math.max(y, 0) / sheet.offsetHeight, { isDragged: true }),
      onEnd: ({ y, speedY }) => {
        const openShare = 1 - y / sheet.offsetHeight;
        if (speedY >= CLOSING_SPEED || openShare < MIN_OPEN_SHARE) page.closeComments();
        this.settle();
      },
    });
  }

  /** `openShare` is the visible part of the sheet, from 0 to 1. A dragged sheet moves without a transition. */
  private move(openShare: number, { isDragged = false } = {}): void {
    const { sheet, stage } = this;
    const stageTransform = openShare > 0 ? this.stageTransform(openShare) : '';
    sheet.style.transition = stage.style.transition = isDragged ? 'none' : '';
    sheet.style.transform = `translateY(${(1 - openShare) * 100}%)`;
    stage.style.transform = stageTransform;
  }

  /** Centers the video between the status bar and the open sheet, and shrinks it so that it fits there. */
  private stageTransform(openShare: number): string {
    const { sheet, stage } = this;
    const video = stage.firstElementChild as HTMLElement;
    // The style sheet sets this margin to the height of the status bar.
    const statusBar = Number.parseFloat(getComputedStyle(sheet).scrollMarginTop);
    const spaceAboveSheet = stage.offsetHeight - sheet.offsetHeight - statusBar;
    const openScale = MAX_VIDEO_SCALE * Math.min(spaceAboveSheet / video.offsetHeight, 1);
    const openOffset = (statusBar - sheet.offsetHeight) / 2;
    const scale = 1 - openShare * (1 - openScale);
    return `translateY(${openShare * openOffset}px) scale(${scale})`;
  }
}

/**
 * Returns whether an element or one of its ancestors in the sheet is scrolled down. If so, a downward drag
 * scrolls the content instead of closing the sheet.
 */
function isScrolled(target: Element, sheet: Element): boolean {
  for (let part: Element | null = target; part && part !== sheet; part = part.parentElement)
    if (part.scrollTop > 0) return true;
  return false;
}
