import { observer } from 'mobx-react-lite';
import { type RefObject, useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { openPostViewer } from '@/feed/viewer/openPostViewer';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { w } from '@/ui_kit/layout/units';
import { useVisibleRange } from '@/ui_kit/lists/useVisibleRange';
import styles from './PostMedia.module.css';
import type { UserHomeController } from './UserHomeController';

const COLUMNS = 3;
/** In design units, with the gap below it. */
const ROW = 116;

interface PostMediaProps {
  home: UserHomeController;
  scroller: RefObject<HTMLElement | null>;
}

/** The photos and videos of his latest posts, of which only those in sight are loaded, and the way to all of them. */
export const PostMedia = observer(function PostMedia({ home, scroller }: PostMediaProps) {
  const grid = useRef<HTMLDivElement>(null);
  const { top, bottom } = useVisibleRange(scroller, grid);
  const { userId, media, postList, homepage } = home;
  const openAll = () =>
    openNamedRoute('/user_user_post', { userId, hidesLikes: homepage?.hiddenLikingList ?? false });
  const rowsAbove = Math.max(Math.floor(top / ROW), 0);
  const first = rowsAbove * COLUMNS;
  const near = media.slice(first, Math.max(Math.ceil(bottom / ROW), 0) * COLUMNS);
  const open = useRef((_: number) => {});
  open.current = (index) =>
    void openPostViewer(media, index, (place) => grid.current?.children[place - first]);
  return (
    <>
      {postList.items.length > 0 && (
        <Pressable className={styles.link} press="none" data-testid="his_posts" onClick={openAll}>
          {t('seeHisPosts')}
          <Icon name="assets/svgs/arrow_right.svg" width={11} color="var(--placeholder)" />
        </Pressable>
      )}
      {/* It is there before the first tile: only then its place on the page is known in time. */}
      <div
        ref={grid}
        className={styles.grid}
        style={{ height: w(Math.ceil(media.length / COLUMNS) * ROW), paddingTop: w(rowsAbove * ROW) }}
      >
        {near.map(({ postId, indexInPost, isVideo, cover, url }, index) => (
          <MediaTile
            key={`${postId} ${indexInPost}`}
            {...{ isVideo, picture: cover ?? url, index: first + index, open }}
          />
        ))}
      </div>
    </>
  );
});

interface MediaTileProps {
  isVideo?: boolean;
  picture: string;
  index: number;
  open: RefObject<(index: number) => void>;
}

/** Drawn once, however far the page is scrolled. */
const MediaTile = observer(function MediaTile({ isVideo, picture, index, open }: MediaTileProps) {
  return (
    <Pressable
      className={styles.tile}
      label={t(isVideo ? 'video' : 'image')}
      onClick={() => open.current(index)}
    >
      <AppImage source="network" path={picture} fit="cover" />
      {isVideo && <AppImage source="asset" path="assets/images/video_play_44.svg" width={36} />}
    </Pressable>
  );
});
