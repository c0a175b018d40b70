/*
 * Gives a demo account the history of an active user: relations and visits, payments and pins, and
 * posts with likes and comments. `seedCircle` should run before `seedOwnPosts`, which leaves out
 * the people who are separated from the account by then. The people and the account's presence
 * must already exist. Times count back from `now`, and the draws come from the `random` that the
 * caller passes, so an extra draw shifts the later ones.
 */
import { randomUUID } from 'node:crypto';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Backend } from '../../backend';
import { resultOf } from '../../chores';
import { day, hour, minute, second } from '../../clock';
import { cityAt } from '../../regions';
import { imUidOf, type User } from '../../users';
import { somewhereIn } from '../createPerson';
import type { Random } from '../random';
import { mediaOf } from '../seedPosts';
import { topics } from '../topics';
import { ownPosts } from './posts';
import { comments, thread } from './talk';

/** They stand in no chat of a demo account, so that blocking them tears nothing apart. */
const blocked = ['余杭小赵', '光塔路老猫', 'Ben', 'Emil', '南山南', '海棠溪'];
/**
 * These people block the demo account, not the other way round. Like the other nicknames here,
 * they must occur in `people`, or `idOf` throws.
 */
const blocking = ['Elio', '孤岛信号'];
const remarks = { 顾夏: '看展搭子', 'Kevin Tan': 'Kevin (laksa)' };

const album = ['spaniels', 'first-light', 'djembe', 'milky-way-tall', 'snowy-peaks', 'dahlia', 'espresso'];

/** The people around a demo account: enough of every kind that each list has more than one page. */
export function seedCircle(backend: Backend, { id }: User, people: User[], random: Random): void {
  const { relations, visits, users, now } = backend;
  users.patchProfile(id, { privateAlbum: album.map((name) => `seed/photos/${name}.jpg`) });
  const { follows, blocks, albumGrants } = relations;
  const idOf = (nickname: string) => people.find(({ profile }) => profile.nickname === nickname)!.id;
  const apart = [...blocked, ...blocking].map(idOf);
  const friendly = people
    .map((person) => person.id)
    .filter((other) => other !== id && !apart.includes(other));

  // Cubing the draw makes recent follows more common: 0.5 gives 0.125 * 50 = 6.25 days, while the
  // plain draw in the next loop gives 25.
  for (const fan of random.some(friendly, 58)) follows.add(fan, id, now() - random.next() ** 3 * 50 * day);
  for (const other of random.some(friendly, 47)) follows.add(id, other, now() - random.next() * 50 * day);
  // The first id is the owner of the album: here the account shows its own, and in the next loop
  // others show theirs.
  for (const other of random.some(friendly, 24)) albumGrants.add(id, other, now() - random.next() * 30 * day);
  for (const other of random.some(friendly, 9)) albumGrants.add(other, id, now() - random.next() * 30 * day);
  blocked.forEach((nickname, n) => {
    blocks.add(id, idOf(nickname), now() - (n * 9 + 2) * day);
  });
  for (const nickname of blocking) blocks.add(idOf(nickname), id);
  // The draws above already leave these people out, so this removes only follows that were made
  // earlier.
  for (const other of apart) {
    follows.remove(id, other);
    follows.remove(other, id);
  }
  for (const [nickname, remark] of Object.entries(remarks)) relations.setRemark(id, idOf(nickname), remark);

  for (const visitor of random.some(friendly, 64)) {
    visits.add(visitor, id, now() - random.next() ** 3 * 29 * day - 2 * minute, random.next() < 0.2);
  }
  visits.markRead(visits.of(id).slice(6));
}

/** What a demo account owns: money spent, Sparkles that are over, pins. */
export function seedBelongings(backend: Backend, { id }: User, pinCities: string[], random: Random): void {
  const { purses, sparkles, pins, messenger, now } = backend;
  const bought = { zh: '充值火花', en: 'Sparks bought' };
  const shone = { zh: '极速呼唤', en: 'Sparkle' };
  // The account buys 42 before every fourth payment, starting with the first. The full groups of
  // four cost 28, 12, 32 and 12, so the purchases alone cover each payment. Check this when you
  // change a price.
  const spent = [2, 6, 2, 18, 2, 6, 2, 2, 6, 18, 2, 6, 2, 2, 2, 6, 2];
  for (const [n, price] of spent.entries()) {
    // Goes from 17 * 4.3 = 73.1 days ago to 4.3 days ago, so the entries are added oldest first.
    const at = now() - (spent.length - n) * 4.3 * day;
    if (n % 4 === 0) purses.move(id, 42, bought, 0, at);
    purses.move(id, -price, shone, 0, at + 3 * hour);
  }
  // Both started longer ago than the two hours they last, so they have ended by the time of
  // `takeEnded`.
  for (const days of [9, 1]) sparkles.start(id, '', 2 * hour, now() - days * day);
  for (const sparkle of sparkles.takeEnded()) {
    const [content, english] = [resultOf(sparkle, 'zh'), resultOf(sparkle, 'en')].map((card) =>
      JSON.stringify(card),
    ) as [string, string];
    const time = Math.floor(sparkle.endsAt / second);
    messenger.chats.post('QUON_PUSH_CALL', {
      to: imUidOf(id),
      content,
      english,
      clientMsgNo: randomUUID(),
      time,
    });
  }
  const placed = pinCities.map((city) => [pins.add(id).number, somewhereIn(city, random)] as const);
  // The second is switched off, and the last one hasn't found its place yet.
  placed.forEach(([number, where], n) => {
    pins.change(id, number, { ...where, valid: n !== 1 });
  });
  pins.add(id);
}

/** The account's own posts, with many who like them and talk about them. */
export async function seedOwnPosts(backend: Backend, owner: User, people: User[], random: Random) {
  const { posts, users, relations, now } = backend;
  const { lat, lng } = users.presence(owner.id)!;
  const others = people.filter(({ id }) => id !== owner.id && !relations.separated(id, owner.id));
  for (const { hoursAgo, text, pictures, more, comments: count = 4 } of ownPosts) {
    const at = now() - hoursAgo * hour;
    // `more` is spread last and can override the fields before it, such as `visible` or `status`.
    // That's why the check below reads the published post.
    const post = posts.publish(
      {
        ...{ author: owner.id, content: text, mentions: mentionsIn(text, people) },
        ...(await mediaOf(pictures)),
        ...{
          address: '',
          lat,
          lng,
          adminCode: cityAt(lat, lng)?.adminCode ?? '',
          hiddenInMap: false,
          clubId: 0,
        },
        ...{ visible: PostVisible.PUBLIC, replyPerm: PostReplyPerm.UNLIMITED, freeDownload: true },
        ...{ status: PostStatus.NORMAL, sourceId: 0, ...more },
      },
      at,
    );
    if (post.visible === PostVisible.PRIVATE || post.status !== PostStatus.NORMAL) continue;
    // Within 40 hours of the post, but not in the future: a post from 10 hours ago spreads its
    // likes over those 10 hours.
    const between = () => at + random.next() * Math.min(hoursAgo, 40) * hour;
    for (const fan of random.some(others, 12 + random.below(50))) posts.likes.add(fan.id, post.id, between());
    if (count > 20) discussAtLength(backend, post.id, owner, others, count);
    else for (const guest of random.some(others, count)) say(backend, post.id, guest, random, between());
  }
  for (const post of random.some(posts.newest(), 70)) {
    // Applied after the draw, so the account can end up liking fewer posts than were drawn.
    const isOthers =
      post.author !== owner.id && !post.sourceId && !relations.separated(post.author, owner.id);
    if (isOthers) posts.likes.add(owner.id, post.id, Math.min(post.at + random.below(40) * hour, now()));
  }
}

function say({ posts }: Backend, postId: number, guest: User, random: Random, at: number): void {
  // 43 is the id of English in `languageIds` in createPerson.ts. With any other first language,
  // the guest comments in Chinese.
  const language = guest.profile.language[0] === 43 ? 'en' : 'zh';
  const content = random.pick(random.pick(topics)[language].comments);
  const comment = { postId, author: guest.id, content, image: '', mentions: {}, threadId: 0, replyId: 0 };
  posts.comment(comment, at);
}

/** A long thread first, then one comment after another, to within a few minutes from now. */
function discussAtLength(
  { posts, now }: Backend,
  postId: number,
  owner: User,
  guests: User[],
  count: number,
): void {
  const start = posts.all.get(postId)!.at + 4 * minute;
  // The post must be more than nine minutes old, or the step isn't positive. With 600 minutes to
  // fill and a count of 59, the comments are 10 minutes apart.
  const step = (now() - 5 * minute - start) / (count + 1);
  // Wraps around: with 20 guests, number 23 is the guest at index 3. There must be at least one
  // guest.
  const guest = (n: number) => guests[n % guests.length]!;
  const common = { postId, image: '', mentions: {} };
  const opening = { ...common, author: guest(0).id, content: thread.opening, threadId: 0, replyId: 0 };
  const first = posts.comment(opening, start);
  let replyId = first.id;
  for (const [n, content] of thread.replies.entries()) {
    const author = [owner, guest(0), guest(1), guest(2)][n % 4]!.id;
    const reply = { ...common, author, content, threadId: first.id, replyId };
    // Each reply answers the one before it, while `threadId` stays with the opening comment.
    replyId = posts.comment(reply, start + (n + 1) * 2 * minute).id;
  }
  // Starts at 1 because the opening comment is the first of `count`. The replies in the thread
  // aren't counted.
  for (let n = 1; n < count; n++) {
    const named = guest(n + 5).profile.nickname;
    const names = n % 5 === 0 ? `@${named} ` : '';
    const comment = {
      ...{
        postId,
        author: guest(n).id,
        content: names + comments[n % comments.length]!,
        threadId: 0,
        replyId: 0,
      },
      image: n % 7 === 3 ? 'seed/photos/espresso.jpg' : '',
      mentions: mentionsIn(names, guests),
    };
    const { id } = posts.comment(comment, start + n * step);
    // Varies between 0 and 10 likes: 7 for n = 1, 3 for n = 2. The fans start with the guest after
    // the author, so with at least 11 guests nobody likes their own comment.
    for (let fan = 0; fan < (n * 7) % 11; fan++)
      posts.commentLikes.add(guest(n + fan + 1).id, id, start + n * step);
  }
  for (const { id, at } of posts.commentsOf(postId).slice(0, 8)) posts.commentLikes.add(owner.id, id, at);
}

/**
 * A name runs from the @ to the next space, so a mention at the very end of a text needs a space
 * after it. Names that nobody in `people` has are left out.
 */
const mentionsIn = (text: string, people: User[]) =>
  Object.fromEntries(
    [...text.matchAll(/@(\S+) /g)].flatMap(([, name]) => {
      const person = people.find(({ profile }) => profile.nickname === name);
      return person ? [[name, person.id]] : [];
    }),
  );
