import type { Services } from '@/app/services';
import { saveToAlbum } from './saveToAlbum';

/** As it is, without a mark. What has left the phone comes from `origin`. */
export const saveVideo = (
  services: Pick<Services, 'device' | 'openMedia' | 'reportError'>,
  reference: string,
  origin = reference,
): Promise<void> =>
  saveToAlbum(services, async () => {
    const video = await services.openMedia(reference).catch(() => services.openMedia(origin));
    return new File([video], `quon_${Date.now()}.mp4`, { type: video.type || 'video/mp4' });
  });
