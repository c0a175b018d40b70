import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY, HOUR, MINUTE } from '../clock';
import type { Language } from '../formatting';
import { cityAt } from '../places/regions';
import { emptyPost, forwardOf, type Post } from '../posts/posts';
import { addComments } from './addComments';
import { languageOf } from './createPerson';
import { type Draft, shuffledDrafts } from './drafts';
import { mediaOf } from './pictures';
import type { Random } from './random';

/** The age of the oldest post. */
const PERIOD_MS = 45 * DAY;

/**
 * Publishes everybody's posts with comments and likes, from the oldest to the newest. Only few posts get many
 * likes.
 */
export async function seedPosts(backend: Backend, people: User[], random: Random): Promise<void> {
  const drafts = shuffledDrafts(random);
  const writers = { zh: people.filter(speaks('zh')), en: people.filter(speaks('en')) };
  for (const [n, draft] of drafts.entries()) {
    // Recent days have more posts than earlier ones.
    const age = PERIOD_MS * ((drafts.length - n) / drafts.length) ** 1.7;
    const at = backend.now() - age - random.below(20) * MINUTE;
    const post = await publish(backend, random.pick(writers[draft.language]), draft, at, random);
    addComments(backend, post, writers[draft.language], draft, random);
    for (const fan of random.sample(people, Math.floor(random.next() ** 2.5 * people.length))) {
      if (fan.id !== post.author)
        backend.posts.likes.add(fan.id, post.id, randomTimeAfter(backend, at, random));
    }
  }
  forwardSome(backend, people, random);
}

const speaks = (language: Language) => (user: User) => languageOf(user) === language;

/** Publishes a draft at the place where its author was last seen. */
export async function publish(
  backend: Backend,
  { id }: User,
  draft: Draft,
  at: number,
  random: Random,
): Promise<Post> {
  const seen = backend.users.presence(id)!;
  const city = cityAt(seen.lat, seen.lng);
  const showsPlace = random.chance(0.5);
  return backend.posts.publish(
    {
      ...emptyPost,
      author: id,
      content: draft.text,
      ...(await mediaOf(draft.pictures)),
      address: showsPlace ? (city?.name ?? '') : '',
      lat: seen.lat,
      lng: seen.lng,
      adminCode: city?.adminCode ?? '',
      hiddenInMap: random.chance(0.3) || !showsPlace,
      visible: random.chance(0.06) ? PostVisible.ONLY_FOLLOWERS : PostVisible.PUBLIC,
      replyPerm: random.pick(replyPerms),
      freeDownload: random.chance(0.8),
    },
    at,
  );
}

/** Most posts accept comments from everybody. */
const replyPerms = [
  PostReplyPerm.FOR_FOLLOWER,
  PostReplyPerm.FOR_FOLLOWING,
  ...Array<PostReplyPerm>(28).fill(PostReplyPerm.UNLIMITED),
];

/** Lets people forward the 25 posts with the most likes. */
function forwardSome(backend: Backend, people: User[], random: Random): void {
  const popular = backend.posts
    .newest()
    .filter(({ visible }) => visible === PostVisible.PUBLIC)
    .sort((a, b) => backend.posts.likes.countTo(b.id) - backend.posts.likes.countTo(a.id));
  for (const source of popular.slice(0, 25)) {
    const { id } = random.pick(people.filter((person) => person.id !== source.author));
    backend.posts.publish(forwardOf(source, id), randomTimeAfter(backend, source.at, random));
  }
}

/** A random time between `at` and now. Most are soon after `at`, and none is more than 30 hours later. */
const randomTimeAfter = ({ now }: Backend, at: number, random: Random) =>
  at + random.next() * random.next() * Math.min(30 * HOUR, now() - at);
