import { observer } from 'mobx-react-lite';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { BlueDiscIcon } from '@/ui_kit/images/BlueDiscIcon';
import { Icon } from '@/ui_kit/images/Icon';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { WaterfallSkeleton } from '@/ui_kit/placeholders/WaterfallSkeleton';
import type { PostCardOptions } from '../cards/PostCard';
import { Waterfall } from '../waterfall/Waterfall';
import { PostRows, PostRowsSkeleton } from './PostRows';
import type { PublicFeed } from './PublicFeed';

interface FeedViewProps {
  feed: PublicFeed;
  /** If false, the posts are shown as a list of cards. */
  isWaterfall: boolean;
  cardOptions?: PostCardOptions;
  placeholder?: ReactNode;
  testId?: string;
}

/** A feed as a waterfall (tiles in two columns) or as a list of cards. */
export const FeedView = observer(function FeedView(props: FeedViewProps) {
  const { feed, isWaterfall, cardOptions, placeholder, testId } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const wasWaterfall = useRef(isWaterfall);
  // The tiles and the cards share one scrolling element, so its position must be reset when the layout
  // changes.
  useLayoutEffect(() => {
    if (wasWaterfall.current !== isWaterfall) scroller.current!.scrollTop = 0;
    wasWaterfall.current = isWaterfall;
  }, [isWaterfall]);
  return (
    <RefreshListView
      ref={scroller}
      list={feed}
      skeleton={isWaterfall ? <WaterfallSkeleton /> : <PostRowsSkeleton />}
      placeholder={placeholder}
      testId={testId}
    >
      {isWaterfall ? (
        <Waterfall list={feed} scroller={scroller} />
      ) : (
        <PostRows list={feed} scroller={scroller} hasAds cardOptions={cardOptions} />
      )}
    </RefreshListView>
  );
});

interface FeedLayoutButtonProps {
  isWaterfall: boolean;
  onClick: () => void;
}

/** Switches a feed between tiles and cards. */
export const FeedLayoutButton = observer(function FeedLayoutButton(props: FeedLayoutButtonProps) {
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
