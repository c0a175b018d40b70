import { observer } from 'mobx-react-lite';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postHelpers';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './PostMedia.module.css';
import type { UserHomeController } from './UserHomeController';

/** The photos and videos of his latest posts, and the way to all of them. */
export const PostMedia = observer(function PostMedia({ home }: { home: UserHomeController }) {
  const { userId, posts, postList, homepage } = home;
  if (postList.ids.length === 0) return null;
  const openAll = () =>
    openNamedRoute('/user_user_post', { userId, hidesLikes: homepage?.hiddenLikingList ?? false });
  // What he only forwarded is somebody else's.
  const own = postList.ids.flatMap((id) => {
    const { post, forward } = posts.entry(id) ?? {};
    return post && !forward && post.authorId === userId ? [post] : [];
  });
  return (
    <>
      <Pressable className={styles.link} press="none" data-testid="his_posts" onClick={openAll}>
        {t('seeHisPosts')}
        <Icon name="assets/svgs/arrow_right.svg" width={11} color="var(--placeholder)" />
      </Pressable>
      <div className={styles.grid}>
        {own.map((post) => {
          const isVideo = post.type === PostType.VIDEO;
          const pictures = isVideo ? [post.video?.coverUrl ?? ''] : post.images.map(({ url }) => url);
          return pictures.map((url, index) => (
            <Pressable
              // biome-ignore lint/suspicious/noArrayIndexKey: a post's pictures keep their places
              key={`${post.postId} ${index}`}
              className={styles.tile}
              label={t(isVideo ? 'video' : 'image')}
              onClick={() => openPostPage(post.postId, post.type)}
            >
              <AppImage source="network" path={url} fallback="assets/source/image_broken.svg" fit="cover" />
              {isVideo && <AppImage source="asset" path="assets/images/video_play_44.svg" width={36} />}
            </Pressable>
          ));
        })}
      </div>
    </>
  );
});
