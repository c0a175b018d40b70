/*
 * Draws the cards for posts, users and places that were shared in a chat. Cards with a person
 * combine two sources: the message supplies the ids and the descriptive text, while the name,
 * avatar and badges come from the app's own people data. A post is also checked again when its
 * card appears, and its content is replaced if the post is no longer available. Tapping a card
 * opens the matching page, unless the id is 0.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postNavigation';
import { usePostStore } from '@/feed/store/postStoreOf';
import type { ShareClubContent, SharePostContent, ShareUserContent } from '@/im/contents';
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

/**
 * Returns the author of a shared post, or a shared user. Loads the name and avatar
 * from the server, because the sender could have forged the ones in the message.
 */
function useCardPerson(userId: number): Person {
  // The person is read from `usePeople` by number, while the load request takes a string made of a
  // prefix and that number. The card renders at once with what is known and doesn't wait for the
  // load.
  const im = useIm();
  const person = usePeople().get(userId);
  useEffect(() => {
    // An id of 0 stands for no user here, so nothing is requested.
    if (userId !== 0) void im.users.load([`quon-${userId}`]);
  }, [im, userId]);
  // The fallback name also replaces an empty nickname. It goes into a copy, so the placeholder
  // doesn't end up in the shared person data.
  return { ...person, nickname: person.nickname || t('quonUser') };
}

export const SharedPostBubble = observer(function SharedPostBubble({
  chat,
  content,
}: BubbleProps<SharePostContent>) {
  const { id, postType, multi, userId } = content;
  const { nickname, avatar, vipLevel, isVerified } = useCardPerson(userId);
  // Runs once per card and again if the card gets another post. The result isn't used here: the
  // card follows `isAvailable` in the post store.
  useEffect(() => void chat.postRevalidator.revalidate(id), [chat, id]);
  const isShown = usePostStore().isAvailable(id);
  // For an unavailable post, a notice takes the place of the text. The empty image removes both
  // the picture and the type icon below, and the notice may take two lines instead of one.
  const { text, image } = isShown ? content : { text: t('postGone'), image: '' };
  const isVideo = postType === PostType.VIDEO;
  // Exactly 1 means several images. Any other number counts as a single image.
  const hasSeveralImages = multi === 1;
  const open = () => {
    // Every type other than video is opened as a picture post.
    if (id !== 0) void openPostPage(id, isVideo ? PostType.VIDEO : PostType.PICTURE);
  };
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
      {image && <PostTypeIcon isVideo={isVideo} hasSeveralImages={hasSeveralImages} />}
    </Pressable>
  );
});

/** A post with a single image has no icon. */
function PostTypeIcon({ isVideo, hasSeveralImages }: { isVideo: boolean; hasSeveralImages: boolean }) {
  // Video takes precedence: a video post gets the video icon even if `multi` is 1.
  if (!isVideo && !hasSeveralImages) return null;
  const icon = isVideo ? 'post_type_video_25' : 'post_type_pictures_22';
  return (
    <span className={styles.mark} data-video={isVideo}>
      <AppImage source="asset" path={`assets/images/${icon}.svg`} width={isVideo ? 25 : 22} />
    </span>
  );
}

export const SharedUserBubble = observer(function SharedUserBubble({
  content,
}: BubbleProps<ShareUserContent>) {
  // Age, height, weight and role are shown as they were when the message was sent. Only the
  // person's identity comes from `useCardPerson`.
  const { id: userId, age, height, weight, role } = content;
  const { avatar, nickname, vipLevel, isVerified, isDeleted } = useCardPerson(userId);
  // Drops the parts that are missing, 0 or empty. With a height of 175, a weight of 0 and no role
  // label, only "175cm" is left, and an age of 28 makes the line "28·175cm". The line is left out
  // for deleted users.
  const body = [height && `${height}cm`, weight && `${weight}kg`, userRoleLabel(role)].filter(Boolean);
  const open = () => {
    if (userId !== 0) void openUserPage({ userId });
  };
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
        {!isDeleted && [age, ...body].join('·')}
      </AppText>
    </Pressable>
  );
});

/**
 * Unlike the other cards, this one isn't an observer, because it reads nothing but the message
 * content. The name is in a `bdi` element, so a name written from right to left doesn't disturb
 * the text around it.
 */
export function SharedPlaceBubble({ content }: BubbleProps<ShareClubContent>) {
  const { id: placeId, logo, name, address } = content;
  const open = () => {
    // The route expects the id of the place under the name `clubId`.
    if (placeId !== 0) void openNamedRoute('/nearby_club_index', { clubId: placeId });
  };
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
