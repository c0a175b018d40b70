/*
 * Renders the comment list in a sheet that stays mounted even while closed. Opening and closing
 * only changes `areCommentsOpen` on the page's controller; `SheetMotion` reacts to that flag and
 * writes the transforms directly to the sheet and the video stage. A drag takes the opposite path,
 * from `SheetMotion` to the controller.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { SheetHandle } from '@/ui_kit/dialogs/SheetHandle';
import { CommentList, CommentScroller } from '../comments/CommentList';
import styles from './CommentsSheet.module.css';
import { SheetMotion } from './SheetMotion';
import type { VideoPostController } from './VideoPostController';

interface CommentsSheetProps {
  page: VideoPostController;
  /** The `VideoStage`, which moves up while the sheet is open. */
  stage: RefObject<HTMLElement | null>;
}

/** The comments, in a sheet over the lower part of the page. */
export const CommentsSheet = observer(function CommentsSheet({ page, stage }: CommentsSheetProps) {
  const sheet = useRef<HTMLDivElement>(null);
  // Shared by the scroller, which fills it, and the list inside, which needs the scrolling
  // element.
  const scroller = useRef<HTMLDivElement>(null);
  const { areCommentsOpen, detail } = page;
  const { comments, panel } = detail;
  // While the sheet is open, going back closes it instead of the page. When closed, no handler is
  // registered.
  useBackHandler(areCommentsOpen ? page.closeComments : undefined);
  // A layout effect runs before the browser paints, so a closed sheet is already moved away in the
  // first frame. `start` returns the disposer that serves as cleanup.
  useLayoutEffect(() => new SheetMotion(page, sheet.current!, stage.current!).start(), [page, stage]);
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
