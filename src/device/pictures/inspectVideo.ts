import { createMediaUrl } from '../mediaFile';

const THUMBNAIL_SIDE = 320;
/**
 * The position of the thumbnail in the video. It isn't 0, because the first frame of many videos is black.
 */
const THUMBNAIL_SECONDS = 0.1;

/** Returns a video's size, its duration in whole seconds, and a thumbnail of its beginning. */
export async function inspectVideo(file: Blob) {
  const video = document.createElement('video');
  video.muted = true;
  video.playsInline = true;
  video.preload = 'auto';
  video.src = (await createMediaUrl(file)).url;
  try {
    await waitFor(video, 'loadeddata');
    // Videos recorded in a browser don't contain their duration. Seek to the end, so that the player can
    // determine it.
    if (video.duration === Number.POSITIVE_INFINITY) await seek(video, Number.MAX_SAFE_INTEGER);
    await seek(video, Math.min(THUMBNAIL_SECONDS, video.duration / 2));
    const { videoWidth: width, videoHeight: height, duration } = video;
    const factor = Math.min(1, THUMBNAIL_SIDE / Math.min(width, height));
    const canvas = new OffscreenCanvas(Math.round(width * factor), Math.round(height * factor));
    canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
    const thumbnail = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 });
    return { width, height, duration: Math.round(duration), thumbnail };
  } finally {
    URL.revokeObjectURL(video.src);
    video.removeAttribute('src');
    video.load();
  }
}

async function seek(video: HTMLVideoElement, time: number): Promise<void> {
  video.currentTime = time;
  await waitFor(video, 'seeked');
}

const waitFor = (video: HTMLVideoElement, event: string) =>
  new Promise((resolve, reject) => {
    video.addEventListener(event, resolve, { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message || 'Not a video')), {
      once: true,
    });
  });
