/*
 * Builds the JSON content of chat cards from the type and id of what is shared. `createCard` picks
 * a builder by content type, and the builder reads the current data from the stores. Picture URLs
 * are made for ANYBODY rather than for a particular reader.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { ShareClubContent, SharePostContent, ShareUserContent } from '@/im/contents';
import { ANYBODY, type User } from '../accounts/users';
import { pictureWidths } from '../media/media';
import { ageOn } from '../people/birthday';
import { visibleVipLevel } from '../people/userCard';
import { isDeleted, isVerified } from '../people/userStatus';
import { maySee } from '../posts/permissions';
import { coverOf, typeOf } from '../posts/posts';
import type { Stores } from '../stores';

const POST_PICTURE_WIDTH = 400;

type CardBuilder = (stores: Stores, id: number) => JsonObject | undefined;

/**
 * Functions that create the card for a shared post, user or place in a chat, by content type. They return
 * undefined if the post, user or place isn't public.
 */
const cardBuilders: Record<number, CardBuilder> = {
  [SharePostContent.type](stores, id) {
    const post = stores.posts.all.get(id);
    // Visibility is tested for ANYBODY, not for the person who shares, so a post that only the
    // sharer may see gives no card.
    if (!post || post.visible !== PostVisible.PUBLIC || !maySee(stores, ANYBODY, post)) return undefined;
    const author = stores.users.getExisting(post.author);
    const sharePost = {
      id,
      type: typeOf(post) as number,
      image: stores.media.urlOf(coverOf(post), ANYBODY, POST_PICTURE_WIDTH),
      multi: Number(post.images.length > 1),
      content: post.content,
      userId: author.id,
      ...userFields(stores, author),
    };
    return { type: SharePostContent.type, sharePost };
  },

  [ShareUserContent.type](stores, id) {
    const user = stores.users.get(id);
    if (!user || isDeleted(user)) return undefined;
    const { birthday, height, weight, role } = user.profile;
    const age = ageOn(birthday, stores.now());
    const shareUser = { id, age, height, weight, role, ...userFields(stores, user) };
    return { type: ShareUserContent.type, shareUser };
  },

  [ShareClubContent.type]({ places, media }, id) {
    // The search covers open places only, so the id of another place gives no card.
    const place = places.open().find((candidate) => candidate.id === id);
    if (!place) return undefined;
    const shareClub = {
      id,
      name: place.name,
      address: place.address,
      logo: media.urlOf(place.logo, ANYBODY, pictureWidths.icon),
    };
    return { type: ShareClubContent.type, shareClub };
  },
};

/**
 * Shared by the post and user cards, so a change here affects both. Flags are sent as numbers: a
 * verified user gives 1, others 0.
 */
const userFields = (stores: Stores, user: User) => ({
  nickname: user.profile.nickname,
  avatar: stores.media.urlOf(user.profile.avatar, ANYBODY, pictureWidths.icon),
  vipLevel: visibleVipLevel(stores, user),
  isVerified: Number(isVerified(user)),
});

export const isCard = (type: number): boolean => Object.hasOwn(cardBuilders, type);

/**
 * Undefined can mean an unknown type or something that can't be shared. `isCard` tells the two
 * apart.
 */
export const createCard = (stores: Stores, type: number, id: number) => cardBuilders[type]?.(stores, id);
