import { observer } from 'mobx-react-lite';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { SheetHandle } from '@/ui_kit/dialogs/SheetHandle';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { CommentList, CommentScroller } from '../comments/CommentList';
import styles from './CommentsSheet.module.css';
import type { VideoPostController } from './VideoPostController';

/** The sheet closes if less than this share of it is visible when the user lets go. */
const MIN_OPEN_SHARE = 0.6;
/** In pixels per second. A faster downward swipe closes the sheet. */
const CLOSING_SPEED = 700;
/** While the sheet is open, the video is never larger than this share of its normal size. */
const MAX_VIDEO_SCALE = 0.95;

interface CommentsSheetProps {
  page: VideoPostController;
  /**
   * The `VideoStage`. While the sheet is open, the video shrinks and moves into the space above the sheet.
   */
  stage: RefObject<HTMLElement | null>;
}

/** The comments, in a sheet over the lower part of the page. */
export const CommentsSheet = observer(function CommentsSheet({ page, stage }: CommentsSheetProps) {
  const sheet = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  const { areCommentsOpen, detail } = page;
  const { comments, panel } = detail;
  useBackHandler(areCommentsOpen ? page.closeComments : undefined);
  useLayoutEffect(() => {
    const update = () => moveSheet(sheet.current!, stage.current!, areCommentsOpen ? 1 : 0);
    update();
    // The positions are in pixels, so they must be updated when the phone is rotated.
    const resized = new ResizeObserver(update);
    resized.observe(stage.current!);
    return () => resized.disconnect();
  }, [areCommentsOpen, stage]);
  useLayoutEffect(() => closeOnDrag(sheet.current!, stage.current!, page), [page, stage]);
  return (
    <div ref={sheet} className={styles.sheet} inert={!areCommentsOpen} data-testid="comments_sheet">
      <SheetHandle />
      <CommentScroller ref={scroller} comments={comments}>
        <h2 className={styles.title}>{t('comments')}</h2>
        <CommentList scroller={scroller} comments={comments} panel={panel} />
      </CommentScroller>
    </div>
  );
});

/**
 * Moves the sheet up or down, and fits the video into the space above it. `openShare` is the visible part of
 * the sheet, from 0 to 1. During a drag, both move without a transition.
 */
function moveSheet(
  sheet: HTMLElement,
  stage: HTMLElement,
  openShare: number,
  { isDragged = false } = {},
): void {
  const transition = isDragged ? 'none' : '';
  sheet.style.transition = transition;
  stage.style.transition = transition;
  sheet.style.transform = `translateY(${(1 - openShare) * 100}%)`;
  stage.style.transform = openShare > 0 ? stageTransform(sheet, stage, openShare) : '';
}

/** Centers the video between the status bar and the open sheet, and shrinks it so that it fits there. */
function stageTransform(sheet: HTMLElement, stage: HTMLElement, openShare: number): string {
  const video = stage.firstElementChild as HTMLElement;
  const statusBar = statusBarHeight(sheet);
  const spaceAboveSheet = stage.offsetHeight - sheet.offsetHeight - statusBar;
  const openScale = MAX_VIDEO_SCALE * Math.min(spaceAboveSheet / video.offsetHeight, 1);
  const openOffset = (statusBar - sheet.offsetHeight) / 2;
  const scale = 1 - openShare * (1 - openScale);
  return `translateY(${openShare * openOffset}px) scale(${scale})`;
}

/**
 * Returns the height of the phone's status bar in pixels. The CSS variable `--safe-top` can be a formula, so
 * this measures the top padding of the page's `TopBar`, which has the same height.
 */
function statusBarHeight(sheet: HTMLElement): number {
  const topBar = sheet.parentElement!.querySelector('header')!;
  return Number.parseFloat(getComputedStyle(topBar).paddingTop);
}

function closeOnDrag(sheet: HTMLElement, stage: HTMLElement, page: VideoPostController): () => void {
  return addDragListener(sheet, {
    onStart: ({ x, y }, target) => y > Math.abs(x) && !isScrolled(target, sheet),
    onMove: ({ y }) => moveSheet(sheet, stage, 1 - Math.max(y, 0) / sheet.offsetHeight, { isDragged: true }),
    onEnd: ({ y, speedY }) => {
      const openShare = 1 - y / sheet.offsetHeight;
      if (speedY >= CLOSING_SPEED || openShare < MIN_OPEN_SHARE) page.closeComments();
      // The user may have closed the sheet with the back button during the drag.
      moveSheet(sheet, stage, page.areCommentsOpen ? 1 : 0);
    },
  });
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
