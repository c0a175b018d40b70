/*
 * Renders the card for a banner about a new user or place: an avatar in a ring, a title and a line
 * of text on a background picture. It keeps no state and sets no timer; how long it stays is up to
 * the code that shows it.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { assetUrl } from '../images/assets';
import { UserAvatar } from '../images/UserAvatar';
import styles from './FresherBanner.module.css';

interface FresherBannerProps {
  kind: 'user' | 'place';
  avatar: string;
  title: string;
  /**
   * The card does nothing else on a tap, so a banner that should disappear then must be dismissed
   * in here.
   */
  onTap: () => void;
}

/** Announces a new user or place on the map. */
export const FresherBanner = observer(function FresherBanner(props: FresherBannerProps) {
  const backgroundImage = `url("${assetUrl('assets/source/bg_msg_fresher.webp')}")`;
  return (
    <Pressable className={styles.card} style={{ backgroundImage }} onClick={props.onTap}>
      <span className={styles.ring}>
        <UserAvatar avatar={props.avatar} size={45} />
      </span>
      <div className={styles.texts}>
        <b className={styles.title}>{props.title}</b>
        <p className={styles.line}>{t(props.kind === 'place' ? 'newPlaceOnMap' : 'newUserOnMap')}</p>
      </div>
    </Pressable>
  );
});
