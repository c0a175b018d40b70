import { mediaAddress } from '../mediaFile';

const THUMBNAIL = 320;
/** The very first picture of many videos is black. */
const SOON = 0.1;

/** A video's size, its length in whole seconds, and a picture from its beginning. */
export async function inspectVideo(file: Blob) {
  const video = document.createElement('video');
  video.muted = true;
  video.playsInline = true;
  video.preload = 'auto';
  video.src = (await mediaAddress(file)).address;
  try {
    await happens(video, 'loadeddata');
    if (video.duration === Number.POSITIVE_INFINITY) await seek(video, Number.MAX_SAFE_INTEGER);
    await seek(video, Math.min(SOON, video.duration / 2));
    const { videoWidth: width, videoHeight: height, duration } = video;
    const factor = Math.min(1, THUMBNAIL / Math.min(width, height));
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

/** What browsers record doesn't say how long it is: the player learns that at its end. */
async function seek(video: HTMLVideoElement, time: number): Promise<void> {
  video.currentTime = time;
  await happens(video, 'seeked');
}

const happens = (video: HTMLVideoElement, event: string) =>
  new Promise((resolve, reject) => {
    video.addEventListener(event, resolve, { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message || 'Not a video')), {
      once: true,
    });
  });
