/*
 * Chooses between two bottom bars, depending on whether the comments sheet is open. Both contain a
 * `CommentHint` bound to the same comment panel, so writing starts the same way from either bar.
 * The choice is made while rendering an observer, so the bar switches as soon as the controller's
 * flag changes.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { CommentHint } from '../writing/CommentHint';
import styles from './VideoBar.module.css';
import type { VideoPostController } from './VideoPostController';

interface VideoBarProps {
  page: VideoPostController;
}

/** The bottom bar of a video's page. Opens the panel for writing a comment. */
export const VideoBar = observer(function VideoBar({ page }: VideoBarProps) {
  return page.areCommentsOpen ? <BarBelowComments page={page} /> : <BarBelowVideo page={page} />;
});

/**
 * Belongs to the light sheet above it, hence `data-light`, and shows the current user's own avatar
 * beside the hint.
 */
const BarBelowComments = observer(function BarBelowComments({ page }: VideoBarProps) {
  const { profile } = useServices().currentUser;
  return (
    <footer className={styles.bar} data-light data-testid="bottom">
      <UserAvatar avatar={profile.avatar} userId={profile.userId} size={32} />
      <CommentHint className={styles.field} panel={page.detail.panel} />
    </footer>
  );
});

/**
 * The icons beside the hint are plain pictures without click handlers; only the hint receives the
 * panel.
 */
const BarBelowVideo = observer(function BarBelowVideo({ page }: VideoBarProps) {
  return (
    <footer className={styles.bar} data-testid="bottom">
      <CommentHint className={styles.hint} panel={page.detail.panel} />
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
