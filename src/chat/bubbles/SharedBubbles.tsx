import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postNavigation';
import { usePostStore } from '@/feed/store/postStoreOf';
import { useIm } from '@/im/service/imOf';
import { usePeople } from '@/people/People';
import type { Person } from '@/people/Person';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { AppText } from '@/ui_kit/text/AppText';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';
import type { BubbleProps } from './BubbleProps';
import styles from './Card.module.css';

/** Loads the name and avatar from the server, because the sender could have forged those in the message. */
function useCardPerson(userId: number): Person {
  const im = useIm();
  const person = usePeople().get(userId);
  useEffect(() => {
    if (userId !== 0) void im.users.load([`quon-${userId}`]);
  }, [im, userId]);
  return { ...person, nickname: person.nickname || t('quonUser') };
}

export const SharedPostBubble = observer(function SharedPostBubble({ chat, content }: BubbleProps<23>) {
  const { id, postType, multi, userId } = content;
  const { nickname, avatar, vipLevel, isVerified } = useCardPerson(userId);
  useEffect(() => void chat.postRevalidator.revalidate(id), [chat, id]);
  const isShown = usePostStore().isAvailable(id);
  const { text, image } = isShown ? content : { text: t('postGone'), image: '' };
  const isVideo = postType === 1;
  const open = () => id !== 0 && void openPostPage(id, isVideo ? PostType.VIDEO : PostType.PICTURE);
  return (
    <Pressable className={`${styles.card} ${styles.post}`} onClick={open}>
      <span className={styles.author}>
        <UserAvatar avatar={avatar} size={42} verifiedBadgeHeight={isVerified ? 13 : undefined} />
        <span className={styles.words}>
          <UserNameText
            className={styles.name}
            name={nickname}
            vipLevel={vipLevel}
            badgeHeight={13}
            maxWidth={118}
          />
          <AppText size={12} lineHeight={1.3} maxLines={isShown ? 1 : 2} color="var(--secondary)">
            {text}
          </AppText>
        </span>
      </span>
      {image && <AppImage source="network" path={image} width={199} fit="cover" />}
      {image && (isVideo || multi === 1) && (
        <span className={styles.mark} data-video={isVideo}>
          <AppImage
            source="asset"
            path={`assets/images/post_type_${isVideo ? 'video_25' : 'pictures_22'}.svg`}
            width={isVideo ? 25 : 22}
          />
        </span>
      )}
    </Pressable>
  );
});

export const SharedUserBubble = observer(function SharedUserBubble({ content }: BubbleProps<24>) {
  const { id: userId, age, height, weight, role } = content;
  const { avatar, nickname, vipLevel, isVerified, isDeleted } = useCardPerson(userId);
  // If the account was deleted, the card shows only a name.
  const facts = isDeleted ? [] : [age, height && `${height}cm`, weight && `${weight}kg`, userRoleLabel(role)];
  const open = () => userId !== 0 && void openUserPage({ userId });
  return (
    <Pressable className={`${styles.card} ${styles.user}`} onClick={open}>
      <UserAvatar avatar={avatar} size={42} verifiedBadgeHeight={isVerified ? 13 : undefined} />
      <UserNameText
        className={styles.name}
        name={nickname}
        vipLevel={vipLevel}
        badgeHeight={13}
        maxWidth={105}
      />
      <AppText size={10.5} color="var(--secondary)">
        {facts.filter((fact, index) => index === 0 || fact).join('·')}
      </AppText>
    </Pressable>
  );
});

export function SharedPlaceBubble({ content }: BubbleProps<25>) {
  const { id: placeId, logo, name, address } = content;
  const open = () => placeId !== 0 && void openNamedRoute('/nearby_club_index', { clubId: placeId });
  return (
    <Pressable className={`${styles.card} ${styles.place}`} onClick={open}>
      <PlaceLogo url={logo} size={40} />
      <span className={styles.words}>
        <AppText as="bdi" size={13} weight="semibold" lineHeight={1.4}>
          {name}
        </AppText>
        <AppText size={10.5} color="var(--secondary)">
          {address}
        </AppText>
      </span>
    </Pressable>
  );
}
