import { BufferTarget, CanvasSource, Mp4OutputFormat, Output, Quality } from 'mediabunny';
import { compressImageToSize } from '@/device/pictures/pictures';
import { compressVideoToSize, readVideoFrames, trimVideo } from '@/device/videos/videos';

const POST_PHOTO = 5;
const POST_VIDEO = 8;

/** Does the work before an upload and returns the duration of each step in milliseconds. */
const media = {
  /** Compresses the photos in parallel, and returns the longest task on the main thread, too. */
  async compressPhotos(addresses: string[]) {
    const photos = await Promise.all(addresses.map(async (url) => (await fetch(url)).blob()));
    const tasks: number[] = [0];
    const observer = new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map((task) => task.duration)),
    );
    observer.observe({ type: 'longtask' });
    const time = await timeOf(() =>
      Promise.all(photos.map((photo) => compressImageToSize(photo, POST_PHOTO))),
    );
    observer.disconnect();
    return { time, longestTask: Math.max(...tasks) };
  },

  async workOnVideo(seconds: number) {
    const video = await record(seconds);
    const times = Array.from({ length: 15 }, (_, index) => (index * seconds) / 15);
    return {
      megabytes: video.size / 1_048_576,
      trim: await timeOf(() => trimVideo(video, seconds / 4, (seconds * 3) / 4)),
      frames: await timeOf(() => readVideoFrames({ file: video, times, width: 750 }, () => {})),
      compress: await timeOf(() => compressVideoToSize(video, POST_VIDEO)),
    };
  },
};

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Creates a video like those of phones: 1920 x 1080, 30 frames and
 * about 17 megabits per second, always in motion.
 */
async function record(seconds: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(1920, 1080);
  const context = canvas.getContext('2d')!;
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  const source = new CanvasSource(canvas, { codec: 'avc', quality: new Quality({ bitrate: 17_000_000 }) });
  output.addVideoTrack(source);
  await output.start();
  for (let frame = 0; frame < seconds * 30; frame++) {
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
    media: typeof media;
  }
}
window.media = media;
