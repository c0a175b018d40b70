import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY, HOUR, MINUTE } from '../clock';
import type { Language } from '../formatting';
import { cityAt } from '../places/regions';
import { emptyComment, emptyPost, forwardOf, type Picture, type Post } from '../posts/posts';
import { languageIds } from './createPerson';
import type { Random } from './random';
import { answers, snapshots, type TopicTexts, topics } from './topics';

interface Draft {
  text: string;
  pictures: string[];
  language: Language;
  comments: string[];
}

const videoSeconds: Record<string, number> = { brook: 9, 'night-tide': 10, 'over-the-pass': 12, sundown: 10 };
/** The age of the oldest post. */
const PERIOD_MS = 45 * DAY;

/** Publishes everybody's posts with comments and likes, from the oldest to the newest. */
export async function seedPosts(backend: Backend, people: User[], random: Random): Promise<void> {
  const drafts = shuffle([...draftsFromTopics(), ...draftsFromSnapshots(random)], random);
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

export function draftsFromTopics(): Draft[] {
  return topics.flatMap((topic) =>
    (['zh', 'en'] as const).flatMap((language) => {
      const { posts, comments }: TopicTexts = topic[language];
      return posts.map(([text, ...pictures]) => ({ text, pictures, language, comments }));
    }),
  );
}

function draftsFromSnapshots(random: Random): Draft[] {
  const createDraft = (text: string, language: Language, pictures: string[]): Draft => {
    const chosen = random.sample(pictures, 1 + random.below(pictures.length));
    return { text, pictures: chosen, language, comments: [] };
  };
  return snapshots.flatMap(({ pictures, zh, en }) => [
    ...zh.map((text) => createDraft(text, 'zh', pictures)),
    ...en.map((text) => createDraft(text, 'en', pictures)),
  ]);
}

export const languageOf = ({ profile }: User): Language =>
  profile.language[0] === languageIds.en ? 'en' : 'zh';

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
      lat: showsPlace ? seen.lat : 0,
      lng: showsPlace ? seen.lng : 0,
      adminCode: city?.adminCode ?? '',
      hiddenInMap: random.chance(0.3),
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

/** Returns the pictures with these names, or the video for "video:NAME". */
export async function mediaOf(names: string[]): Promise<Pick<Post, 'images' | 'video'>> {
  const clip = names.find((name) => name.startsWith('video:'))?.slice('video:'.length);
  if (!clip) return { images: await Promise.all(names.map(pictureOf)), video: undefined };
  const cover = await pictureOf(`${clip}-cover`);
  return { images: [], video: { path: `seed/videos/${clip}.mp4`, cover, seconds: videoSeconds[clip] ?? 0 } };
}

/** Adds a few comments, and sometimes a reply by the author. */
export function addComments(
  { posts, now }: Backend,
  post: Post,
  people: User[],
  { comments, language }: Pick<Draft, 'comments' | 'language'>,
  random: Random,
): void {
  const count = Math.floor(random.next() ** 1.5 * (comments.length + 1));
  const texts = random.sample(comments, count);
  const guests = random.sample(
    people.filter(({ id }) => id !== post.author),
    texts.length,
  );
  let at = post.at;
  /** Adds a comment some minutes after the last one. Returns undefined if that would be in the future. */
  const addNext = (author: number, content: string, threadId: number) => {
    at += (1 + random.below(40)) * MINUTE;
    if (at >= now()) return undefined;
    return posts.addComment(
      { ...emptyComment, postId: post.id, author, content, threadId, replyId: threadId },
      at,
    );
  };
  for (const [n, guest] of guests.entries()) {
    const comment = addNext(guest.id, texts[n]!, 0);
    if (!comment) continue;
    if (random.chance(0.35)) addNext(post.author, random.pick(answers[language]), comment.id);
    if (random.chance(0.5)) posts.commentLikes.add(post.author, comment.id, at);
  }
}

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

/** A random time between `at` and now. */
const randomTimeAfter = ({ now }: Backend, at: number, random: Random) =>
  Math.min(at + random.next() ** 2 * 30 * HOUR, now() - random.below(5 * MINUTE));

/** Shuffles the drafts, and spreads drafts with the same picture as far apart as possible. */
function shuffle(drafts: readonly Draft[], random: Random): Draft[] {
  const byPicture = new Map<string, Draft[]>();
  for (const draft of random.sample([...drafts], drafts.length)) {
    const cover = draft.pictures[0] ?? draft.text;
    byPicture.set(cover, [...(byPicture.get(cover) ?? []), draft]);
  }
  const placed = [...byPicture.values()].flatMap((group) => {
    const first = random.next();
    return group.map((draft, n) => ({ draft, place: (first + n) / group.length }));
  });
  return placed.sort((a, b) => a.place - b.place).map(({ draft }) => draft);
}

const sizes = new Map<string, Promise<Picture>>();

function pictureOf(name: string): Promise<Picture> {
  const measured = sizes.get(name) ?? measure(name);
  sizes.set(name, measured);
  return measured;
}

async function measure(name: string): Promise<Picture> {
  const file = fileURLToPath(new URL(`./photos/${name}.jpg`, import.meta.url));
  const { width = 0, height = 0 } = await sharp(file).metadata();
  return { path: `seed/photos/${name}.jpg`, width, height };
}
