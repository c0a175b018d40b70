/**
 * The door for everybody who changes something about a post or a person: told once, it shows on every card, page
 * and list. What has changed on the server is told here; a tap on a like goes through `PostStore.like`.
 */
export interface PostStateBroadcaster {
  /** The signed-in user now follows somebody, or no longer does. */
  syncAuthorFollow(isFollowing: boolean, userId: number): void;
  /** What is left out stays; without a count it moves by one when the like changes. */
  syncPostLike(postId: number, like: boolean | undefined, likeCount?: number): void;
  removeDeletedPost(postId: number): void;
}
