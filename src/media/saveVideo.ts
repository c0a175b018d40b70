import type { Services } from '@/app/services';
import { mediaType } from '@/device/mediaFile';
import { saveToAlbum } from './saveToAlbum';

/**
 * Saves a video on the phone. If the video's local file was deleted, the video is downloaded from
 * `webReference`.
 */
export const saveVideo = (
  services: Pick<Services, 'device' | 'openMedia' | 'reportError'>,
  reference: string,
  webReference = reference,
): Promise<void> =>
  saveToAlbum(services, async () => {
    const video = await services.openMedia(reference).catch(() => services.openMedia(webReference));
    const type = (await mediaType(video)) ?? 'video/mp4';
    return new File([video], `quon_${Date.now()}.${type.replace('video/', '')}`, { type });
  });
