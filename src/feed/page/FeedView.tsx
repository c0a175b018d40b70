import { observer } from 'mobx-react-lite';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { BlueDiscIcon } from '@/ui_kit/images/BlueDiscIcon';
import { Icon } from '@/ui_kit/images/Icon';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { WaterfallSkeleton } from '@/ui_kit/placeholders/WaterfallSkeleton';
import { Waterfall } from '../waterfall/Waterfall';
import styles from './FeedView.module.css';
import type { HotFeed } from './HotFeed';
import { PostRows, type PostRowsProps } from './PostRows';

interface FeedViewProps extends Pick<PostRowsProps, 'canUnlike'> {
  feed: HotFeed;
  /** If false, the posts are shown as a list of cards. */
  isWaterfall: boolean;
  placeholder?: ReactNode;
  testId?: string;
}

/** A feed as a waterfall of tiles or as a list of cards. */
export const FeedView = observer(function FeedView(props: FeedViewProps) {
  const { feed, isWaterfall, canUnlike, placeholder, testId } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const wasWaterfall = useRef(isWaterfall);
  // Both layouts share one scroller, because they need it in their first render. So its position must be
  // reset.
  useLayoutEffect(() => {
    if (wasWaterfall.current !== isWaterfall) scroller.current!.scrollTop = 0;
    wasWaterfall.current = isWaterfall;
  }, [isWaterfall]);
  return (
    <RefreshListView
      ref={scroller}
      list={feed}
      skeleton={
        isWaterfall ? (
          <WaterfallSkeleton />
        ) : (
          <PostListSkeleton className={styles.skeleton} kind="post" count={8} />
        )
      }
      placeholder={placeholder}
      testId={testId}
    >
      {isWaterfall ? (
        <Waterfall list={feed} scroller={scroller} />
      ) : (
        <PostRows list={feed} scroller={scroller} withAds canUnlike={canUnlike} />
      )}
    </RefreshListView>
  );
});

export const FeedLayoutButton = observer(function FeedLayoutButton(props: {
  isWaterfall: boolean;
  onClick: () => void;
}) {
  const { isWaterfall, onClick } = props;
  return (
    <Pressable label={t(isWaterfall ? 'listView' : 'gridView')} onClick={onClick}>
      <Icon name={`assets/svgs/post_mode_${isWaterfall ? 'list' : 'fall'}.svg`} width={44} />
    </Pressable>
  );
});

export const PublishButton = observer(function PublishButton() {
  return (
    <Pressable label={t('publish')} onClick={() => openNamedRoute('/community_publish')}>
      <BlueDiscIcon name="assets/images/button_publish_44.svg" width={44} />
    </Pressable>
  );
});
