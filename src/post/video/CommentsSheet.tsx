import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { SheetHandle } from '@/ui_kit/dialogs/SheetHandle';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { CommentList, CommentScroller } from '../comments/CommentList';
import styles from './CommentsSheet.module.css';
import type { VideoPostController } from './VideoPostController';

/** Left open by this much or more, the sheet opens whole; else it closes. */
const OPENS = 0.6;
const FLING_VELOCITY = 700;
/** Of its room or of its own size: a low video steps back, too, and a high one keeps clear of the sheet. */
const SHARE = 0.95;

/** The comments, over the lower part of the video, which makes way for them. */
export const CommentsSheet = observer(function CommentsSheet({ page }: { page: VideoPostController }) {
  const sheet = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  const { showsComments, detail } = page;
  const { comments, panel } = detail;
  useBackHandler(showsComments ? page.closeComments : undefined);
  useLayoutEffect(() => {
    const stand = () => place(sheet.current!, showsComments ? 1 : 0);
    stand();
    // Both stand by pixels, which change when the phone is turned or shared with another app. A keyboard moves nothing.
    const resized = new ResizeObserver(stand);
    resized.observe(stageOf(sheet.current!));
    return () => resized.disconnect();
  }, [showsComments]);
  useLayoutEffect(() => followSheet(sheet.current!, page), [page]);
  return (
    <div ref={sheet} className={styles.sheet} inert={!showsComments} data-testid="comments_sheet">
      <SheetHandle />
      <CommentScroller ref={scroller} comments={comments}>
        <h2 className={styles.title}>{t('comments')}</h2>
        <CommentList scroller={scroller} comments={comments} panel={panel} />
      </CommentScroller>
    </div>
  );
});

const stageOf = (sheet: HTMLElement) =>
  sheet.parentElement!.querySelector<HTMLElement>('[data-part="stage"]')!;

/** Puts the sheet, and the whole video into the room above it, where they stand when so much of it is open. */
function place(sheet: HTMLElement, open: number, isHeld = false): void {
  const stage = stageOf(sheet);
  const picture = stage.firstElementChild as HTMLElement;
  // The phone's status bar keeps its place above it.
  const top = Number.parseFloat(getComputedStyle(sheet.parentElement!.querySelector('header')!).paddingTop);
  const room = stage.offsetHeight - sheet.offsetHeight - top;
  const scale = 1 - open * (1 - SHARE * Math.min(room / picture.offsetHeight, 1));
  const transition = isHeld ? 'none' : '';
  sheet.style.transition = transition;
  stage.style.transition = transition;
  sheet.style.transform = `translateY(${(1 - open) * 100}%)`;
  stage.style.transform = open
    ? `translateY(${(open / 2) * (top - sheet.offsetHeight)}px) scale(${scale})`
    : '';
}

function followSheet(sheet: HTMLElement, page: VideoPostController): () => void {
  return addDragListener(sheet, {
    onStart: ({ x, y }, target) => y > Math.abs(x) && !isScrolled(target, sheet),
    onMove: ({ y }) => place(sheet, 1 - Math.max(y, 0) / sheet.offsetHeight, true),
    onEnd: ({ y, speedY }) => {
      const stays = speedY < FLING_VELOCITY && 1 - y / sheet.offsetHeight >= OPENS;
      if (!stays) page.closeComments();
      // The back button may have closed it under the finger.
      place(sheet, page.showsComments ? 1 : 0);
    },
  });
}

function isScrolled(from: Element, within: Element): boolean {
  for (let part: Element | null = from; part && part !== within; part = part.parentElement)
    if (part.scrollTop > 0) return true;
  return false;
}
