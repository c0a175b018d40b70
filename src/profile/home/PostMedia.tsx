import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { openPostViewer } from '@/feed/viewer/openPostViewer';
import { mediaOf } from '@/feed/viewer/postMedia';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './PostMedia.module.css';
import type { UserHomeController } from './UserHomeController';

/** The photos and videos of his latest posts, and the way to all of them. */
export const PostMedia = observer(function PostMedia({ home }: { home: UserHomeController }) {
  const grid = useRef<HTMLDivElement>(null);
  const { userId, posts, postList, homepage } = home;
  if (postList.items.length === 0) return null;
  const openAll = () =>
    openNamedRoute('/user_user_post', { userId, hidesLikes: homepage?.hiddenLikingList ?? false });
  // What he only forwarded is somebody else's.
  const media = postList.items.flatMap((id) => {
    const { post, forward } = posts.entry(id) ?? {};
    return post && !forward && post.authorId === userId ? mediaOf(post) : [];
  });
  return (
    <>
      <Pressable className={styles.link} press="none" data-testid="his_posts" onClick={openAll}>
        {t('seeHisPosts')}
        <Icon name="assets/svgs/arrow_right.svg" width={11} color="var(--placeholder)" />
      </Pressable>
      <div ref={grid} className={styles.grid}>
        {media.map(({ postId, indexInPost, isVideo, cover, url }, index) => (
          <Pressable
            key={`${postId} ${indexInPost}`}
            className={styles.tile}
            label={t(isVideo ? 'video' : 'image')}
            onClick={() => void openPostViewer(media, index, (place) => grid.current?.children[place])}
          >
            <AppImage source="network" path={cover ?? url} fit="cover" />
            {isVideo && <AppImage source="asset" path="assets/images/video_play_44.svg" width={36} />}
          </Pressable>
        ))}
      </div>
    </>
  );
});
