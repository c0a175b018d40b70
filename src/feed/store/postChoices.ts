import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Choices } from '@/ui_kit/dialogs/ChoiceSheet';

/** Who may see a post. */
export const visibilities: Choices<PostVisible> = [
  [PostVisible.PUBLIC, 'everyone'],
  [PostVisible.ONLY_FOLLOWERS, 'myFans'],
  [PostVisible.PRIVATE, 'onlyMe'],
];

/** Who may comment on a post. */
export const replyPermissions: Choices<PostReplyPerm> = [
  [PostReplyPerm.UNLIMITED, 'everyone'],
  [PostReplyPerm.FOR_FOLLOWING, 'peopleIFollow'],
  [PostReplyPerm.FOR_FOLLOWER, 'myFans'],
  [PostReplyPerm.FOR_SELF, 'onlyMe'],
];
