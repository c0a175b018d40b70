import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import styles from './VideoBar.module.css';
import type { VideoPostController } from './VideoPostController';

/** The bottom bar of a video's page. If the user can't comment, it shows the reason. */
export const VideoBar = observer(function VideoBar({ page }: { page: VideoPostController }) {
  const { profile } = useServices().currentUser;
  const { panel } = page.detail;
  const { permission } = panel;
  const canComment = permission === 'ok';
  const hint = t(canComment ? 'commentInputHint' : permission);
  const hintProps = { 'aria-disabled': !canComment, onClick: () => void panel.open() };
  if (page.areCommentsOpen) {
    return (
      <footer className={styles.bar} data-light data-testid="bottom">
        <UserAvatar avatar={profile.avatar} userId={profile.userId} size={32} />
        <Pressable press="none" className={styles.field} {...hintProps}>
          {hint}
        </Pressable>
      </footer>
    );
  }
  return (
    <footer className={styles.bar} data-testid="bottom">
      <Pressable press="none" className={styles.hint} {...hintProps}>
        {hint}
      </Pressable>
      <Icon name="assets/images/comment_at_23.svg" width={23} />
      <span className={styles.picture}>
        <Icon name="assets/images/comment_image_23.svg" width={23} />
        <AppImage
          className={styles.member}
          source="asset"
          path="assets/images/icon_mark_vip.svg"
          width={14}
          height={9}
        />
      </span>
    </footer>
  );
});
