/*
 * Turns picture names from the seed data into the media fields of a post, reading image sizes from
 * the files. Measurements are shared through one map of promises.
 */
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import type { Picture, Post } from '../posts/posts';

const videoSeconds: Record<string, number> = { brook: 9, 'night-tide': 10, 'over-the-pass': 12, sundown: 10 };

/** Returns the pictures with these names, or the video for "video:NAME". */
export async function mediaOf(names: string[]): Promise<Pick<Post, 'images' | 'video'>> {
  const clip = names.find((name) => name.startsWith('video:'))?.slice('video:'.length);
  // An empty list ends here too, and gives no images and no video.
  if (!clip) return { images: await Promise.all(names.map(pictureOf)), video: undefined };
  const cover = await pictureOf(`${clip}-cover`);
  // Any other names beside the clip are dropped.
  return { images: [], video: { path: `seed/videos/${clip}.mp4`, cover, seconds: videoSeconds[clip] ?? 0 } };
}

const sizes = new Map<string, Promise<Picture>>();

function pictureOf(name: string): Promise<Picture> {
  const measured = sizes.get(name) ?? measure(name);
  // Stores the promise before it settles, so simultaneous requests for one name share a single
  // read.
  sizes.set(name, measured);
  return measured;
}

async function measure(name: string): Promise<Picture> {
  const file = fileURLToPath(new URL(`./photos/${name}.jpg`, import.meta.url));
  const { width = 0, height = 0 } = await sharp(file).metadata();
  return { path: `seed/photos/${name}.jpg`, width, height };
}
