/*
 * Shows the posts of the region given by `adminCode`, as a list or as tiles. The controller holds
 * the feed and the layout choice. Background, layout button and feed all take the same
 * `isWaterfall`, so they change together when the button calls `switchLayout`.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { FeedLayoutButton, FeedView, PublishButton } from '@/feed/page/FeedView';
import { Page } from '@/ui_kit/layout/Page';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { CityFeedController } from './CityFeedController';

export default observer(function CityFeedPage({ adminCode }: PageProps<'/nearby_nearby_feed'>) {
  // `switchLayout` may be detached from the controller like this because the controller binds its
  // methods with `autoBind`.
  const { posts, isWaterfall, switchLayout } = usePageController(
    (services) => new CityFeedController(services, adminCode),
  );
  return (
    <Page
      title={t('cityFeed')}
      background={isWaterfall ? 'gray' : 'surface'}
      scrolls={false}
      testId="nearby_feed"
      end={
        <>
          <FeedLayoutButton isWaterfall={isWaterfall} onClick={switchLayout} />
          <PublishButton />
        </>
      }
    >
      <FeedView
        feed={posts}
        isWaterfall={isWaterfall}
        cardOptions={{ canUnlike: true }}
        placeholder={<EmptyPlaceholder />}
      />
    </Page>
  );
});
