import { inspectImage } from '@/device/pictures/pictures';

type Load = () => Promise<unknown>;

const screens: Load[] = [
  () => import('./album/AlbumPage'),
  () => import('./preview/ImagePreviewPage'),
  () => import('./camera/CameraPage'),
  // No picture, but it brings the worker that looks at pictures.
  () => inspectImage(new Blob()).catch(() => {}),
];
const fetched = new Set<Load>();

/** Without a network, too, photos can be taken and chosen: they go out when there is one. `others` open then, too. */
export function prefetchScreens(others: readonly Load[] = []): void {
  const missing = [...screens, ...others].filter((load) => !fetched.has(load));
  if (missing.length === 0) return;
  requestIdleCallback(() => {
    for (const load of missing) {
      fetched.add(load);
      // Whoever opens one asks again.
      load().catch(() => fetched.delete(load));
    }
  });
}
