/*
 * Lays out posts in rows of three and renders the rows through a virtual list. `PostGrid` knows
 * only ids and leaves each tile to its `children` function, so the caller decides how a post is
 * looked up. `PostTile` draws one post from plain values and opens the post's page when pressed,
 * and `PostGridSkeleton` fills the space while the first posts load.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode, RefObject } from 'react';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { labelWithCount } from '@/feed/cards/labelWithCount';
import { openPostPage } from '@/feed/store/postNavigation';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { splitIntoRows } from '@/ui_kit/lists/splitIntoRows';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { formatCount } from '@/ui_kit/text/formatCount';
import styles from './PostGrid.module.css';

/**
 * Shared by the grid and its skeleton, so both change together.
 */
const COLUMNS = 3;

interface PostGridProps {
  postIds: readonly number[];
  scroller: RefObject<HTMLElement | null>;
  /**
   * Must return an element with its own `key`, because the results are placed directly in an
   * array. It is handed to `row.map`, so it also receives the index and the row as further
   * arguments.
   */
  children: (postId: number) => ReactNode;
}

/** Posts as a virtualized grid of pictures. */
export function PostGrid({ postIds, scroller, children }: PostGridProps) {
  // A row is keyed by its first post. With the ids 1 to 6 the keys are 1 and 4; if post 2 leaves,
  // the second row starts with 5 and gets a new key.
  return (
    <div className={styles.rows}>
      <VirtualList rows={splitIntoRows(postIds, COLUMNS)} scroller={scroller}>
        {(row) => (
          <div key={row[0]} className={styles.row}>
            {row.map(children)}
          </div>
        )}
      </VirtualList>
    </div>
  );
}

interface PostTileProps {
  postId: number;
  type: PostType;
  /** The first photo, or the cover of the video. */
  picture?: string;
  /** Shown if the post has no picture. */
  content: string;
  likeCount: number;
}

export const PostTile = observer(function PostTile(props: PostTileProps) {
  // An empty `picture` counts as none, so the tile shows the text instead. For screen readers, a
  // post without text is named by its type, video or image, together with the number of likes.
  const { postId, type, picture, content, likeCount } = props;
  return (
    <Pressable
      className={styles.tile}
      label={labelWithCount(content || t(type === PostType.VIDEO ? 'video' : 'image'), likeCount)}
      onClick={() => void openPostPage(postId, type)}
      data-testid={`post_tile_${postId}`}
    >
      {picture ? (
        <AppImage className={styles.picture} source="network" path={picture} fit="cover" />
      ) : (
        <span className={styles.words}>
          <span>{content}</span>
        </span>
      )}
      {type === PostType.VIDEO && (
        <AppImage className={styles.play} source="asset" path="assets/images/video_play_44.svg" width={44} />
      )}
      <span className={styles.likes} data-on-picture={Boolean(picture)}>
        <Icon name="assets/images/icon_liked_18.svg" width={11} />
        {formatCount(likeCount)}
      </span>
    </Pressable>
  );
});

/**
 * Renders 5 * 3 = 15 identical tiles, all inside a single row element, unlike the grid, which
 * creates one element per row.
 */
export const PostGridSkeleton = () => (
  <div className={styles.row} aria-busy>
    {Array.from({ length: 5 * COLUMNS }, (_, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the tiles are identical
      <SkeletonBox key={index} className={styles.waiting} radius={0} />
    ))}
  </div>
);
