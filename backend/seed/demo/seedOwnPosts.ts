/*
 * Publishes a demo account's prepared posts one after another and surrounds them with activity
 * from the other seeded people. Each entry becomes a post at the owner's position. If others may
 * see it, it gets likes and then either a few random comments or, above a limit, an evenly spaced
 * series that ends in a threaded discussion. Finally the owner likes posts by others. Blocks must
 * exist before this runs, because people in a block relation with the owner are left out.
 */
import { PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { HOUR, MINUTE } from '../../clock';
import { cityAt } from '../../places/regions';
import { emptyComment, emptyPost, type Post } from '../../posts/posts';
import { languageOf } from '../createPerson';
import { mediaOf } from '../pictures';
import type { Random } from '../random';
import { topics } from '../topics';
import type { OwnPost } from './posts';
import { comments, thread } from './talk';

/** Publishes the posts of a demo account, with many likes and comments. */
export async function seedOwnPosts(
  backend: Backend,
  owner: User,
  ownPosts: readonly OwnPost[],
  people: User[],
  random: Random,
): Promise<void> {
  const { relations } = backend;
  const others = people.filter(({ id }) => id !== owner.id && !relations.eitherBlocks(id, owner.id));
  for (const ownPost of ownPosts) {
    const post = await publishOwnPost(backend, owner, ownPost, people);
    // ONLY_FOLLOWERS posts pass this check too, and the people who react to them aren't checked
    // for following the owner.
    const isVisibleToOthers = post.visible !== PostVisible.PRIVATE && post.status === PostStatus.NORMAL;
    if (isVisibleToOthers) addReactions(backend, post, owner, ownPost, others, random);
  }
  likePostsOfOthers(backend, owner, random);
}

async function publishOwnPost(
  { posts, users, now }: Backend,
  owner: User,
  { hoursAgo, text, pictures, more }: OwnPost,
  people: User[],
): Promise<Post> {
  // The owner must already have a presence, since a missing one would throw here.
  const { lat, lng } = users.presence(owner.id)!;
  // The order of the spreads matters: defaults first, then the derived fields, then `more`, which
  // may override both. Outside all known cities, `adminCode` is an empty string.
  const post = {
    ...emptyPost,
    author: owner.id,
    content: text,
    mentions: mentionsIn(text, people),
    ...(await mediaOf(pictures)),
    lat,
    lng,
    adminCode: cityAt(lat, lng)?.adminCode ?? '',
    ...more,
  };
  return posts.publish(post, now() - hoursAgo * HOUR);
}

/** A post with more comments gets the long discussion and the comments in talk.ts. */
const MAX_RANDOM_COMMENTS = 20;

function addReactions(
  backend: Backend,
  post: Post,
  owner: User,
  { hoursAgo, comments: commentCount = 4 }: OwnPost,
  others: User[],
  random: Random,
): void {
  // The window is the post's age, but at most 40 hours. A post from 3 hours ago gets reactions
  // spread over those 3 hours, one from 720 hours ago only during its first 40.
  const randomTime = () => post.at + random.next() * Math.min(hoursAgo, 40) * HOUR;
  for (const fan of random.sample(others, 12 + random.below(50)))
    backend.posts.likes.add(fan.id, post.id, randomTime());
  if (commentCount > MAX_RANDOM_COMMENTS) {
    addManyComments(backend, post, owner, others, commentCount);
    return;
  }
  for (const guest of random.sample(others, commentCount)) {
    const time = randomTime();
    const content = random.pick(random.pick(topics)[languageOf(guest)].comments);
    backend.posts.addComment({ ...emptyComment, postId: post.id, author: guest.id, content }, time);
  }
}

/** Adds many comments. The newest one, which the app shows at the top, starts a long discussion. */
function addManyComments(backend: Backend, post: Post, owner: User, guests: User[], count: number): void {
  // The post must be more than 70 minutes old: its comments begin 4 minutes after it and have to
  // fit in before this moment. Replies follow every 2 minutes, so up to 33 of them fit before the
  // present.
  const discussionStart = backend.now() - 66 * MINUTE;
  // One comment is held back for the discussion's opening, so 60 means 59 single comments plus the
  // opening. The replies come on top of that.
  addSingleComments(backend, post, owner, guests, { count: count - 1, until: discussionStart });
  addDiscussion(backend, post, [owner, ...guests.slice(0, 3)], discussionStart);
}

/** Adds comments at regular intervals. Some have a mention, a picture, or a like by the post's owner. */
function addSingleComments(
  { posts }: Backend,
  post: Post,
  owner: User,
  guests: User[],
  { count, until }: { count: number; until: number },
): void {
  const start = post.at + 4 * MINUTE;
  // Dividing by `count + 1` keeps the last comment one interval before `until`, so the
  // discussion's opening stays the newest. For a post from 3 hours ago with 59 comments, 110
  // minutes are divided by 60, which is one comment about every 1.8 minutes.
  const interval = (until - start) / (count + 1);
  const guest = (index: number) => guests[index % guests.length]!;
  for (let n = 1; n <= count; n++) {
    const at = start + n * interval;
    // The different divisors mix the features without randomness. Comment 10 has a mention and a
    // picture (10 % 7 is 3) and 70 % 11 = 4 likes, but none from the owner.
    const hasMention = n % 5 === 0;
    const hasPicture = n % 7 === 3;
    const isLikedByOwner = n % 6 === 0;
    const likeCount = (n * 7) % 11;
    const mention = hasMention ? `@${guest(n + 5).profile.nickname} ` : '';
    const comment = posts.addComment(
      {
        ...emptyComment,
        postId: post.id,
        author: guest(n).id,
        content: mention + comments[n % comments.length]!,
        image: hasPicture ? 'seed/photos/espresso.jpg' : '',
        mentions: mentionsIn(mention, guests),
      },
      at,
    );
    // The likes come from the guests right after the author in the list, at most 10 of them. With
    // more than 10 guests, nobody likes their own comment or likes one twice.
    for (let fan = 1; fan <= likeCount; fan++) posts.commentLikes.add(guest(n + fan).id, comment.id, at);
    if (isLikedByOwner) posts.commentLikes.add(owner.id, comment.id, at);
  }
}

/** Adds the comment that opens the discussion, and its replies. The owner and three guests take turns. */
function addDiscussion(
  { posts }: Backend,
  post: Post,
  speakers: [owner: User, ...guests: User[]],
  start: number,
): void {
  const [, firstGuest] = speakers;
  const opening = posts.addComment(
    { ...emptyComment, postId: post.id, author: firstGuest!.id, content: thread.opening },
    start,
  );
  // Each reply answers the one before it, while `threadId` stays with the opening comment.
  let replyId = opening.id;
  // The turns start with the owner, who answers the first guest's opening. Replies 0, 4 and 8 are
  // therefore the owner's, and the texts in `thread` must be written in that order.
  for (const [index, content] of thread.replies.entries()) {
    const author = speakers[index % speakers.length]!.id;
    const reply = { ...emptyComment, postId: post.id, author, content, threadId: opening.id, replyId };
    replyId = posts.addComment(reply, start + (index + 1) * 2 * MINUTE).id;
  }
}

function likePostsOfOthers({ posts, relations, now }: Backend, owner: User, random: Random): void {
  for (const post of random.sample(posts.newest(), 70)) {
    // Unsuitable posts are dropped after sampling, so the owner ends up with fewer than 70 likes
    // if the sample contains any.
    const isLikeable =
      post.author !== owner.id && !post.sourceId && !relations.eitherBlocks(post.author, owner.id);
    // A recent post plus up to 40 hours could lie in the future, so the time is capped at the
    // present.
    if (isLikeable) posts.likes.add(owner.id, post.id, Math.min(post.at + random.below(40) * HOUR, now()));
  }
}

/** Finds mentions such as "@Ben " in a text. Returns the mentioned users' ids by nickname. */
function mentionsIn(text: string, people: User[]): Record<string, number> {
  const mentions: Record<string, number> = {};
  // The space after the nickname is part of the pattern, so a mention at the very end of a text
  // isn't found. Unknown nicknames remain plain text.
  for (const [, nickname = ''] of text.matchAll(/@(\S+) /g)) {
    const person = people.find(({ profile }) => profile.nickname === nickname);
    if (person) mentions[nickname] = person.id;
  }
  return mentions;
}
