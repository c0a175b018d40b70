import { inspectImage } from '@/device/pictures/pictures';

/** Without a network, too, photos can be taken and chosen: they go out when there is one. `others` open then, too. */
export function fetchScreensAhead(others: readonly (() => Promise<unknown>)[]): void {
  requestIdleCallback(() => {
    const screens = [
      import('./album/AlbumPage'),
      import('./preview/ImagePreviewPage'),
      import('./camera/CameraPage'),
      // No picture, but it brings the worker that looks at pictures.
      inspectImage(new Blob()),
      ...others.map((load) => load()),
    ];
    // Whoever opens one asks again.
    void Promise.allSettled(screens);
  });
}
