import type { JsonObject } from '@bufbuild/protobuf';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import {
  AlbumApplyContent,
  AlbumUnlockedContent,
  ContactContent,
  EmojiContent,
  ExchangeContent,
  FlameContent,
  ImageContent,
  LocationContent,
  ShareClubContent,
  SharePostContent,
  ShareUserContent,
  VideoContent,
  VoiceContent,
} from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import type { Backend } from '../../backend';
import { createCard } from '../../im/cards';
import { seedBucket } from '../../media/media';
import { webOrigins } from '../../settings';
import { userNamed } from '../userNamed';

/*
 * Functions that create the content of demo messages. The protocol has its own names for some types: a snap
 * (a picture that can be seen once) is a "flame", a photo swap an "exchange", and a place a "club".
 */

/**
 * The content of a demo message: a string for a text message, or JSON for any other type. Cards that link to
 * a post, user or place are functions, because the post, user or place must be created first.
 */
export type Content = string | JsonObject | ((backend: Backend) => JsonObject);

const seedFileUrl = (path: string) => `${webOrigins.approved}/${seedBucket}/${path}`;

/** A system message in both languages. */
export const inBoth = (zh: JsonObject, english: JsonObject): JsonObject => ({ ...zh, english });

export const sticker = (index: number, data: string): JsonObject => ({
  type: EmojiContent.type,
  emoji: { index, data },
});

export const photo = (name: string, width: number, height: number): JsonObject => ({
  type: ImageContent.type,
  image: { width, height, url: seedFileUrl(`photos/${name}.jpg`) },
});

export const voice = (name: string, seconds: number): JsonObject => ({
  type: VoiceContent.type,
  voice: { timeTrad: seconds, url: seedFileUrl(`sounds/${name}.m4a`) },
});

export const video = (name: string, seconds: number): JsonObject => ({
  type: VideoContent.type,
  video: {
    url: seedFileUrl(`videos/${name}.mp4`),
    second: seconds,
    coverUrl: seedFileUrl(`photos/${name}-cover.jpg`),
    coverWidth: 720,
    coverHeight: 1280,
  },
});

export const location = (name: string, address: string, lng: number, lat: number): JsonObject => ({
  type: LocationContent.type,
  location: { lng, lat, name, address },
});

export const snap = (name: string): JsonObject => ({
  type: FlameContent.type,
  flame: { url: seedFileUrl(`photos/${name}.jpg`) },
});

/** A request to see the private album, with the receiver's answer. */
export const albumRequest = (answer: keyof typeof AlbumAnswer = 'none'): JsonObject => ({
  type: AlbumApplyContent.type,
  albumApply: { status: AlbumAnswer[answer] },
});

/**
 * Tells the receiver that the sender has unlocked their private album. `ChatSeeder` also unlocks the album
 * when it sends this message.
 */
export const albumUnlocked: JsonObject = { type: AlbumUnlockedContent.type };

export const contact = (kind: string, name: string, value: string): JsonObject => ({
  type: ContactContent.type,
  contact: { name, icon: `contact_${kind}.png`, content: value },
});

/**
 * A photo for a photo swap. If the message has `answersSwap`, the photo answers the latest offer. Otherwise,
 * the photo is a new offer.
 */
export const swap = (name: string): JsonObject => ({
  type: ExchangeContent.type,
  exchange: { url: seedFileUrl(`photos/${name}.jpg`) },
});

/** A card that links to the latest public post whose first picture has this name. */
export const sharedPost =
  (picture: string): Content =>
  (backend) => {
    const post = backend.posts
      .newest()
      .find(
        ({ images, sourceId, visible }) =>
          images[0]?.path === `seed/photos/${picture}.jpg` && !sourceId && visible === PostVisible.PUBLIC,
      );
    if (!post) throw new Error(`No public post begins with the picture "${picture}"`);
    return createCard(backend, SharePostContent.type, post.id)!;
  };

/** A card that links to a user's profile. */
export const sharedUser =
  (nickname: string): Content =>
  (backend) =>
    createCard(backend, ShareUserContent.type, userNamed(backend, nickname).id)!;

/** A card that links to a place in the app. For any other position, use `location`. */
export const sharedPlace =
  (name: string): Content =>
  (backend) => {
    const found = backend.places.open().find((candidate) => candidate.name === name);
    if (!found) throw new Error(`There is no place "${name}"`);
    return createCard(backend, ShareClubContent.type, found.id)!;
  };
