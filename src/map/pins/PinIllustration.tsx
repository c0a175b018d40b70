/*
 * Draws the picture that introduces pins, on the introduction page and in the purchase sheet: the
 * same avatar twice, with a decoration on the left and on the right.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { AppImage } from '@/ui_kit/images/AppImage';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import styles from './PinIllustration.module.css';

/** Shows the user's avatar in two places at once. */
export const PinIllustration = observer(function PinIllustration() {
  // Read from the current profile while rendering, so both faces always come from the same avatar
  // and can't differ.
  const { avatar } = useServices().currentUser.profile;
  return (
    <div className={styles.picture}>
      <span className={`${styles.face} ${styles.here}`}>
        <UserAvatar avatar={avatar} size={75} />
      </span>
      <span className={`${styles.face} ${styles.there}`}>
        <UserAvatar avatar={avatar} size={75} />
      </span>
      <AppImage
        className={styles.left}
        source="asset"
        path="assets/images/shadow_intro_left.svg"
        width={30}
      />
      <AppImage
        className={styles.right}
        source="asset"
        path="assets/images/shadow_intro_right.svg"
        width={30}
      />
    </div>
  );
});
