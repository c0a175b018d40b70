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
  const { lat, lng } = users.presence(owner.id)!;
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

function addReactions(
  backend: Backend,
  post: Post,
  owner: User,
  { hoursAgo, comments: commentCount = 4 }: OwnPost,
  others: User[],
  random: Random,
): void {
  const randomTime = () => post.at + random.next() * Math.min(hoursAgo, 40) * HOUR;
  for (const fan of random.sample(others, 12 + random.below(50)))
    backend.posts.likes.add(fan.id, post.id, randomTime());
  if (commentCount > 20) {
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
function addManyComments(
  { posts, now }: Backend,
  post: Post,
  owner: User,
  guests: User[],
  count: number,
): void {
  const discussionStart = now() - 66 * MINUTE;
  const firstCommentAt = post.at + 4 * MINUTE;
  const interval = (discussionStart - firstCommentAt) / count;
  const guest = (index: number) => guests[index % guests.length]!;

  for (let n = 1; n < count; n++) {
    const at = firstCommentAt + n * interval;
    const mention = n % 5 === 0 ? `@${guest(n + 5).profile.nickname} ` : '';
    const comment = posts.addComment(
      {
        ...emptyComment,
        postId: post.id,
        author: guest(n).id,
        content: mention + comments[n % comments.length]!,
        image: n % 7 === 3 ? 'seed/photos/espresso.jpg' : '',
        mentions: mentionsIn(mention, guests),
      },
      at,
    );
    const likeCount = (n * 7) % 11;
    for (let fan = 1; fan <= likeCount; fan++) posts.commentLikes.add(guest(n + fan).id, comment.id, at);
    if (n % 6 === 0) posts.commentLikes.add(owner.id, comment.id, at);
  }

  const opening = posts.addComment(
    { ...emptyComment, postId: post.id, author: guest(0).id, content: thread.opening },
    discussionStart,
  );
  const speakers = [owner, guest(0), guest(1), guest(2)];
  let replyId = opening.id;
  for (const [index, content] of thread.replies.entries()) {
    const author = speakers[index % speakers.length]!.id;
    const reply = { ...emptyComment, postId: post.id, author, content, threadId: opening.id, replyId };
    replyId = posts.addComment(reply, discussionStart + (index + 1) * 2 * MINUTE).id;
  }
}

function likePostsOfOthers({ posts, relations, now }: Backend, owner: User, random: Random): void {
  for (const post of random.sample(posts.newest(), 70)) {
    const isLikeable =
      post.author !== owner.id && !post.sourceId && !relations.eitherBlocks(post.author, owner.id);
    if (isLikeable) posts.likes.add(owner.id, post.id, Math.min(post.at + random.below(40) * HOUR, now()));
  }
}

/** Finds mentions such as "@Ben " in a text. Returns the mentioned users' ids by nickname. */
function mentionsIn(text: string, people: User[]): Record<string, number> {
  const mentions: Record<string, number> = {};
  for (const [, nickname = ''] of text.matchAll(/@(\S+) /g)) {
    const person = people.find(({ profile }) => profile.nickname === nickname);
    if (person) mentions[nickname] = person.id;
  }
  return mentions;
}
