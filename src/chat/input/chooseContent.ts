import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import {
  ContactContent,
  ExchangeContent,
  FlameContent,
  ImageContent,
  LocationContent,
  type MessageContent,
  VideoContent,
} from '@/im/contents';
import { captureWithCamera } from '@/media/captureWithCamera';
import { pickImages } from '@/media/pickImages';
import { previewImage } from '@/media/previewImage';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import { chooseContact } from '../contacts/chooseContact';

// Each exported function lets the user choose something, and returns it as
// the contents of new messages. If the user cancels, the list is empty.

export type PickerServices = Pick<Services, 'store' | 'currentUser' | 'location' | 'reportError'>;

const MAX_FILES_AT_ONCE = 9;
/** The user has to trim longer recordings. Videos from the album always open in the video editor. */
const MAX_VIDEO_SECONDS = 29;

/** Lets the user pick a photo for a photo swap. To answer an existing swap, pass its `id`. */
export async function choosePhotoToSwap(services: PickerServices, id = ''): Promise<MessageContent[]> {
  const [picked] = await pickImages(services, { max: 1 });
  const confirmed = picked && (await previewImage({ picture: picked }));
  return confirmed ? [ExchangeContent.create({ id, localPath: confirmed.picture.path })] : [];
}

/** A short video is sent without a preview, since the user has just recorded it. */
export async function takePhotoOrVideo(services: PickerServices): Promise<MessageContent[]> {
  const taken = await captureWithCamera(services, { allowVideo: true });
  if (!taken) return [];
  if (taken.kind === 'image') return [photoContent(taken)];
  return taken.duration > MAX_VIDEO_SECONDS ? trimVideo(taken) : [videoContent(taken)];
}

/**
 * A single photo opens in a preview. There, the user can choose to send it as a snap, which can be viewed
 * only once.
 */
export async function chooseFromAlbum(
  services: PickerServices,
  offersSnap: boolean,
  files?: readonly File[],
): Promise<MessageContent[]> {
  const picked = await pickImages(services, { max: MAX_FILES_AT_ONCE, allowVideo: true, files });
  // The user can choose either several photos or one video.
  const [first] = picked;
  if (!first || picked.length > 1) return picked.map(photoContent);
  if (first.kind === 'video') return trimVideo(first);
  const confirmed = await previewImage({ picture: first, canBeSnap: offersSnap });
  if (!confirmed) return [];
  const { picture, isSnap } = confirmed;
  return [isSnap ? FlameContent.create({ localPath: picture.path }) : photoContent(picture)];
}

async function trimVideo(asset: GalleryAsset): Promise<MessageContent[]> {
  const video = (await openNamedRoute('/other_common_video_edit', { asset }))?.video;
  if (!video) return [];
  const content = VideoContent.create({
    localPath: video.videoUrl,
    second: video.videoDuration,
    coverLocalPath: video.coverUrl,
    coverWidth: video.coverWidth,
    coverHeight: video.coverHeight,
  });
  return [content];
}

const videoContent = ({ path, thumbnail, duration, width, height }: GalleryAsset) =>
  VideoContent.create({
    localPath: path,
    second: Math.max(duration, 1),
    coverLocalPath: thumbnail,
    coverWidth: width,
    coverHeight: height,
  });

const photoContent = ({ path, thumbnail, width, height }: GalleryAsset) =>
  ImageContent.create({ localPath: path, coverLocalPath: thumbnail, width, height });

export async function chooseContactCard(): Promise<MessageContent[]> {
  const contact = await chooseContact();
  if (!contact) return [];
  const { name, icon, value: text } = contact;
  return [ContactContent.create({ name, icon, text })];
}

export async function choosePlace(services: PickerServices): Promise<MessageContent[]> {
  if (!(await explainPermission(services, 'nearbySpots'))) return [];
  await new BlockingAction(services.reportError).run(() => services.location.locateWithTimeout());
  const place = await openNamedRoute('/other_common_map_choose', { snapsToNearestPlace: true });
  if (!place?.longitude || !place.latitude) return [];
  const { longitude: lng, latitude: lat, name, address } = place;
  return [LocationContent.create({ lng, lat, name: name || t('places'), address: address || t('location') })];
}
