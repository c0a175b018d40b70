import type { Services } from '@/app/services';
import { mediaType } from '@/device/mediaFile';
import { saveToAlbum } from './saveToAlbum';

/** As it is, without a mark. What has left the phone comes from `origin`. */
export const saveVideo = (
  services: Pick<Services, 'device' | 'openMedia' | 'reportError'>,
  reference: string,
  origin = reference,
): Promise<void> =>
  saveToAlbum(services, async () => {
    const video = await services.openMedia(reference).catch(() => services.openMedia(origin));
    const type = (await mediaType(video)) ?? 'video/mp4';
    return new File([video], `quon_${Date.now()}.${type.replace('video/', '')}`, { type });
  });
