/*
 * Lists the values that an author can pick for a post's visibility and reply permission, each with
 * its label, from everyone down to the author alone.
 */
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Choices } from '@/ui_kit/dialogs/ChoiceSheet';

export const visibilityChoices: Choices<PostVisible> = [
  [PostVisible.PUBLIC, 'everyone'],
  [PostVisible.ONLY_FOLLOWERS, 'myFans'],
  [PostVisible.PRIVATE, 'onlyMe'],
];

/**
 * Labels take the author's view: `FOR_FOLLOWING` admits people whom the author follows.
 */
export const replyPermissionChoices: Choices<PostReplyPerm> = [
  [PostReplyPerm.UNLIMITED, 'everyone'],
  [PostReplyPerm.FOR_FOLLOWING, 'peopleIFollow'],
  [PostReplyPerm.FOR_FOLLOWER, 'myFans'],
  [PostReplyPerm.FOR_SELF, 'onlyMe'],
];
