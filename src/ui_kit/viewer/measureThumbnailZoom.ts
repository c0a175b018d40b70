import { thumbnailKeyframes } from './thumbnailKeyframes';

export interface ThumbnailZoom extends ReturnType<typeof thumbnailKeyframes> {
  slide: HTMLElement;
}

/**
 * Returns a slide with the keyframes for its zoom into a thumbnail. `screen` is the element that contains the
 * slide. Returns undefined if the thumbnail isn't visible, or if the size of its picture isn't known yet.
 */
export function measureThumbnailZoom(
  screen: HTMLElement,
  slide: HTMLElement,
  thumbnail: Element,
): ThumbnailZoom | undefined {
  const thumbnailPicture = thumbnail.querySelector('img');
  const picture = slide.querySelector<HTMLImageElement | HTMLVideoElement>('img, video') ?? thumbnailPicture;
  const pictureSize = naturalSizeOf(picture) ?? naturalSizeOf(thumbnailPicture);
  const screenBox = screen.getBoundingClientRect();
  const { left, top, bottom, width, height } = thumbnail.getBoundingClientRect();
  const isVisible = width > 0 && bottom > screenBox.top && top < screenBox.bottom;
  if (!pictureSize || !isVisible) return undefined;

  const slideBox = slide.getBoundingClientRect();
  const target = { x: left - slideBox.left, y: top - slideBox.top, width, height };
  const radius = Number.parseFloat(getComputedStyle(thumbnail).borderTopLeftRadius) || 0;
  const screenSize = { width: screen.offsetWidth, height: screen.offsetHeight };
  return { slide, ...thumbnailKeyframes(screenSize, pictureSize, target, radius) };
}

/** Returns undefined while the picture or video is loading. */
function naturalSizeOf(media: HTMLImageElement | HTMLVideoElement | null) {
  if (!media) return undefined;
  const isVideo = media instanceof HTMLVideoElement;
  const width = isVideo ? media.videoWidth : media.naturalWidth;
  const height = isVideo ? media.videoHeight : media.naturalHeight;
  return width > 0 ? { width, height } : undefined;
}
