import { inspectImage } from '@/device/pictures/pictures';

type Load = () => Promise<unknown>;

const screens: Load[] = [
  () => import('./album/AlbumPage'),
  () => import('./preview/ImagePreviewPage'),
  () => import('./camera/CameraPage'),
  // Loads the worker that processes pictures. The worker rejects the empty file, which doesn't matter here.
  () => inspectImage(new Blob()).catch(() => {}),
];
const fetched = new Set<Load>();

/**
 * Loads the code of the screens for taking and choosing pictures, and of `moreScreens`, so that these screens
 * also open offline.
 */
export function prefetchScreens(moreScreens: readonly Load[] = []): void {
  const missing = [...screens, ...moreScreens].filter((load) => !fetched.has(load));
  if (missing.length === 0) return;
  requestIdleCallback(() => {
    for (const load of missing) {
      fetched.add(load);
      // After an error, the next call tries again.
      load().catch(() => fetched.delete(load));
    }
  });
}
