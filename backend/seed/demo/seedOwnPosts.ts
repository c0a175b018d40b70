import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { hour, minute } from '../../clock';
import { cityAt } from '../../places/regions';
import type { Random } from '../random';
import { mediaOf } from '../seedPosts';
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
) {
  const { posts, users, relations, now } = backend;
  const { lat, lng } = users.presence(owner.id)!;
  const others = people.filter(({ id }) => id !== owner.id && !relations.eitherBlocks(id, owner.id));
  for (const { hoursAgo, text, pictures, more, comments: count = 4 } of ownPosts) {
    const at = now() - hoursAgo * hour;
    const post = posts.publish(
      {
        author: owner.id,
        content: text,
        mentions: mentionsIn(text, people),
        ...(await mediaOf(pictures)),
        address: '',
        lat,
        lng,
        adminCode: cityAt(lat, lng)?.adminCode ?? '',
        hiddenInMap: false,
        clubId: 0,
        visible: PostVisible.PUBLIC,
        replyPerm: PostReplyPerm.UNLIMITED,
        freeDownload: true,
        status: PostStatus.NORMAL,
        sourceId: 0,
        ...more,
      },
      at,
    );
    if (post.visible === PostVisible.PRIVATE || post.status !== PostStatus.NORMAL) continue;
    const between = () => at + random.next() * Math.min(hoursAgo, 40) * hour;
    for (const fan of random.sample(others, 12 + random.below(50)))
      posts.likes.add(fan.id, post.id, between());
    if (count > 20) addManyComments(backend, post.id, owner, others, count);
    else
      for (const guest of random.sample(others, count))
        addComment(backend, post.id, guest, random, between());
  }
  for (const post of random.sample(posts.newest(), 70)) {
    const isOthers =
      post.author !== owner.id && !post.sourceId && !relations.eitherBlocks(post.author, owner.id);
    if (isOthers) posts.likes.add(owner.id, post.id, Math.min(post.at + random.below(40) * hour, now()));
  }
}

function addComment({ posts }: Backend, postId: number, guest: User, random: Random, at: number): void {
  const language = guest.profile.language[0] === 43 ? 'en' : 'zh';
  const content = random.pick(random.pick(topics)[language].comments);
  const comment = { postId, author: guest.id, content, image: '', mentions: {}, threadId: 0, replyId: 0 };
  posts.addComment(comment, at);
}

/** Adds many separate comments. The last one starts a long discussion, which is therefore at the top. */
function addManyComments(
  { posts, now }: Backend,
  postId: number,
  owner: User,
  guests: User[],
  count: number,
): void {
  const threadStart = now() - 66 * minute;
  const start = posts.all.get(postId)!.at + 4 * minute;
  const step = (threadStart - start) / count;
  const guest = (n: number) => guests[n % guests.length]!;
  const common = { postId, image: '', mentions: {}, threadId: 0, replyId: 0 };
  for (let n = 1; n < count; n++) {
    const names = n % 5 === 0 ? `@${guest(n + 5).profile.nickname} ` : '';
    const at = start + n * step;
    const comment = {
      ...common,
      author: guest(n).id,
      content: names + comments[n % comments.length]!,
      image: n % 7 === 3 ? 'seed/photos/espresso.jpg' : '',
      mentions: mentionsIn(names, guests),
    };
    const { id } = posts.addComment(comment, at);
    for (let fan = 0; fan < (n * 7) % 11; fan++) posts.commentLikes.add(guest(n + fan + 1).id, id, at);
    if (n % 6 === 0) posts.commentLikes.add(owner.id, id, at);
  }
  const first = posts.addComment({ ...common, author: guest(0).id, content: thread.opening }, threadStart);
  let replyId = first.id;
  for (const [n, content] of thread.replies.entries()) {
    const author = [owner, guest(0), guest(1), guest(2)][n % 4]!.id;
    const reply = { ...common, author, content, threadId: first.id, replyId };
    replyId = posts.addComment(reply, threadStart + (n + 1) * 2 * minute).id;
  }
}

const mentionsIn = (text: string, people: User[]) =>
  Object.fromEntries(
    [...text.matchAll(/@(\S+) /g)].flatMap(([, name]) => {
      const person = people.find(({ profile }) => profile.nickname === name);
      return person ? [[name, person.id]] : [];
    }),
  );
