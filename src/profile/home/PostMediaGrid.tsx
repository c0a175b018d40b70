/*
 * Lays out a user's photos and videos in three columns and renders just the rows near the visible
 * part of the scroller. The scroll range becomes row numbers, the rows become a slice of the media
 * list, and padding stands in for the rows skipped above. Tiles get their position in the whole
 * list, so a tap opens the viewer at the right item, while the DOM holds just the slice.
 */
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
import styles from './PostMediaGrid.module.css';
import type { UserHomeController } from './UserHomeController';

const COLUMNS = 3;
/** In units of 1/375 of the screen width, including the gap below the row. */
const ROW_HEIGHT = 116;

interface PostMediaGridProps {
  home: UserHomeController;
  scroller: RefObject<HTMLElement | null>;
}

/**
 * A grid with the photos and videos of the user's latest posts, and a link to all posts. Renders only the
 * visible tiles.
 */
export const PostMediaGrid = observer(function PostMediaGrid({ home, scroller }: PostMediaGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  const { top, bottom } = useVisibleRange(scroller, grid);
  const { profile, media, postList } = home;
  const openAll = () =>
    openNamedRoute('/user_user_post', {
      userId: profile.userId,
      hidesLikes: profile.details?.hiddenLikingList ?? false,
    });
  // Rows are rounded outwards, so partly visible ones are included. With top 250 and bottom 600,
  // the rows are 2 up to but excluding 6, and the slice is tiles 6 to 17. Clamping to 0 matters
  // because `slice` counts a negative index from the end of the list.
  const firstRow = Math.max(Math.floor(top / ROW_HEIGHT), 0);
  const endRow = Math.max(Math.ceil(bottom / ROW_HEIGHT), 0);
  const firstTile = firstRow * COLUMNS;
  const visible = media.slice(firstTile, endRow * COLUMNS);
  // A ref, so that the tiles don't re-render whenever the page scrolls.
  const open = useRef((_: number) => {});
  // Reassigned on each render, so a tap uses the current media and `firstTile`. The viewer passes
  // an index into the whole list, but the first child of the grid is tile `firstTile`; a tile that
  // isn't rendered gives undefined.
  open.current = (start) =>
    void openPostViewer(media, start, (index) => grid.current?.children[index - firstTile]);
  return (
    <>
      {postList.items.length > 0 && (
        <Pressable className={styles.link} press="none" data-testid="his_posts" onClick={openAll}>
          {t(profile.isOwn ? 'myPosts' : 'seeHisPosts')}
          <Icon name="assets/svgs/arrow_right.svg" width={11} color="var(--placeholder)" />
        </Pressable>
      )}
      {/* Rendered even without tiles, because `useVisibleRange` measures its position. */}
      <div
        ref={grid}
        className={styles.grid}
        style={{
          height: w(Math.ceil(media.length / COLUMNS) * ROW_HEIGHT),
          paddingTop: w(firstRow * ROW_HEIGHT),
        }}
      >
        {visible.map(({ postId, indexInPost, isVideo, cover, url }, index) => (
          <MediaTile
            key={`${postId} ${indexInPost}`}
            isVideo={isVideo}
            picture={cover ?? url}
            index={firstTile + index}
            open={open}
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

/**
 * `observer` also memoizes the component, so a tile whose props are unchanged is skipped when the
 * grid renders again. That is why the ref is read at the time of the tap.
 */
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
