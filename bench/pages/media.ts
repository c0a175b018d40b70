import { BufferTarget, CanvasSource, Mp4OutputFormat, Output, Quality } from 'mediabunny';
import { compressImageToSize } from '@/device/pictures/pictures';
import { compressVideoToSize, readVideoFrames, trimVideo } from '@/device/videos/videos';

const MAX_PHOTO_MEGABYTES = 5;
const MAX_VIDEO_MEGABYTES = 8;
const PREVIEW_FRAMES = 15;

/**
 * Prepares photos and videos for an upload in the browser, and measures how long each step takes in
 * milliseconds. media.bench.ts opens this page and calls these functions as `window.mediaBench`.
 */
const mediaBench = {
  /** Compresses the photos in parallel. Also returns the duration of the longest task on the main thread. */
  async compressPhotos(addresses: string[]) {
    const photos = await Promise.all(addresses.map(async (url) => (await fetch(url)).blob()));
    const tasks: number[] = [0];
    const observer = new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map((task) => task.duration)),
    );
    observer.observe({ type: 'longtask' });
    const time = await timeOf(() =>
      Promise.all(photos.map((photo) => compressImageToSize(photo, MAX_PHOTO_MEGABYTES))),
    );
    observer.disconnect();
    return { time, longestTask: Math.max(...tasks) };
  },

  /** Trims a video, reads its preview frames, and compresses it. */
  async processVideo(seconds: number) {
    const video = await record(seconds);
    const times = Array.from({ length: PREVIEW_FRAMES }, (_, index) => (index * seconds) / PREVIEW_FRAMES);
    return {
      megabytes: video.size / 1024 ** 2,
      trim: await timeOf(() => trimVideo(video, seconds / 4, (seconds * 3) / 4)),
      frames: await timeOf(() => readVideoFrames({ file: video, times, width: 750 }, () => {})),
      compress: await timeOf(() => compressVideoToSize(video, MAX_VIDEO_MEGABYTES)),
    };
  },
};

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Creates a video like those that phones record: 1920 x 1080 pixels, 30 frames per second, about 17 Mbit/s,
 * with constant motion.
 */
async function record(seconds: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(1920, 1080);
  const context = canvas.getContext('2d')!;
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  const source = new CanvasSource(canvas, { codec: 'avc', quality: new Quality({ bitrate: 17_000_000 }) });
  output.addVideoTrack(source);
  await output.start();
  for (let frame = 0; frame < seconds * 30; frame++) {
    // 20 columns and 12 rows of colored blocks, which move to the right and change their color.
    for (let block = 0; block < 240; block++) {
      context.fillStyle = `hsl(${(block * 37 + frame * 3) % 360} 70% ${30 + (block % 5) * 10}%)`;
      context.fillRect((block % 20) * 96 + ((frame * 5) % 96), Math.floor(block / 20) * 90, 96, 90);
    }
    await source.add(frame / 30, 1 / 30);
  }
  await output.finalize();
  return new Blob([output.target.buffer!], { type: 'video/mp4' });
}

declare global {
  interface Window {
    mediaBench: typeof mediaBench;
  }
}
window.mediaBench = mediaBench;
