import type { JsonObject } from '@bufbuild/protobuf';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { ShareClubContent, SharePostContent, ShareUserContent } from '@/im/contents';
import type { User } from '../../accounts/users';
import type { Backend } from '../../backend';
import { cardOf } from '../../im/cards';
import { seedBucket } from '../../media/media';
import { webAddress } from '../../settings';

/** What a message holds, as it travels. Cards are made of what the world holds, so they wait until it is there. */
export type Content = JsonObject | ((backend: Backend) => JsonObject);

const file = (path: string) => `${webAddress.approved}/${seedBucket}/${path}`;

export const text = (content: string): JsonObject => ({ type: 11, text: { content } });

/** A content of the product, which speaks the reader's language. */
export const inBoth = (zh: JsonObject, english: JsonObject): JsonObject => ({ ...zh, english });

export const sticker = (index: number, data: string): JsonObject => ({ type: 12, emoji: { index, data } });

export const photo = (name: string, width: number, height: number): JsonObject => ({
  type: 13,
  image: { width, height, url: file(`photos/${name}.jpg`) },
});

/** One of sounds/, with its length in seconds. */
export const voice = (name: string, timeTrad: number): JsonObject => ({
  type: 14,
  voice: { timeTrad, url: file(`sounds/${name}.m4a`) },
});

/** One of videos/, with its length in seconds. */
export const video = (name: string, second: number): JsonObject => ({
  type: 15,
  video: {
    url: file(`videos/${name}.mp4`),
    second,
    coverUrl: file(`photos/${name}-cover.jpg`),
    coverWidth: 720,
    coverHeight: 1280,
  },
});

export const place = (name: string, address: string, lng: number, lat: number): JsonObject => ({
  type: 16,
  location: { lng, lat, name, address },
});

/** A picture that burns after reading. */
export const snap = (name: string): JsonObject => ({ type: 17, flame: { url: file(`photos/${name}.jpg`) } });

/** Asks for the private album: 0 is open, 1 was agreed to, 2 ignored. */
export const albumRequest = (status: 0 | 1 | 2 = 0): JsonObject => ({ type: 18, albumApply: { status } });

/** Says that the writer has opened his private album. The seeder opens it, too. */
export const albumOpened: JsonObject = { type: 19 };

export const contact = (kind: string, name: string, value: string): JsonObject => ({
  type: 20,
  contact: { name, icon: `contact_${kind}.png`, content: value },
});

/** A photo for a photo. The first of a chat is an offer, the next one its answer. */
export const swap = (name: string): JsonObject => ({
  type: 26,
  exchange: { url: file(`photos/${name}.jpg`) },
});

/** The latest public post with this photograph first. */
export const postWith =
  (picture: string): Content =>
  (backend) => {
    const post = backend.posts
      .newest()
      .find(
        ({ images, sourceId, visible }) =>
          images[0]?.path === `seed/photos/${picture}.jpg` && !sourceId && visible === PostVisible.PUBLIC,
      );
    if (!post) throw new Error(`No post begins with the photograph "${picture}"`);
    return cardOf(backend, SharePostContent.type, post.id)!;
  };

export const person =
  (nickname: string): Content =>
  (backend) =>
    cardOf(backend, ShareUserContent.type, find(backend, nickname).id)!;

export const club =
  (name: string): Content =>
  (backend) => {
    const found = backend.clubs.open().find((candidate) => candidate.name === name);
    if (!found) throw new Error(`There is no place "${name}" to share`);
    return cardOf(backend, ShareClubContent.type, found.id)!;
  };

function find({ users }: Backend, nickname: string): User {
  const user = [...users.all.values()].find(({ profile }) => profile.nickname === nickname);
  if (!user) throw new Error(`Nobody is called "${nickname}"`);
  return user;
}
