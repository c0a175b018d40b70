import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { SingleFlight } from '@/app/SingleFlight';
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
import { chooseContact } from '@/messages/contacts/chooseContact';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import type { ChatFunction, MessageSender } from './ChatInputTarget';

type RequiredServices = Pick<Services, 'store' | 'location' | 'reportError'>;

const MAX_FILES_AT_ONCE = 9;
/** The user has to trim longer recordings. Videos from the album always open in the video editor. */
const MAX_VIDEO_SECONDS = 29;

/**
 * Returns the buttons for everything that isn't text. Group and support chats offer only the camera and the
 * album.
 */
export function chatFunctions(
  services: RequiredServices,
  sender: MessageSender,
  hasPartner: boolean,
): ChatFunction[] {
  // Only one picker can be open at a time. Don't wait until the chosen content is sent, so that the user can
  // open the next picker immediately.
  const choosing = new SingleFlight(async (choose: () => Promise<MessageContent[]>) => {
    if (!(await sender.ensureCanSend())) return;
    for (const content of await choose()) void sender.sendContent(content);
  });
  const camera = { title: 'takePhoto', run: () => choosing.run(() => openCamera(services)) } as const;
  const album = {
    title: 'album',
    acceptsFiles: true,
    run: (files?: readonly File[]) => choosing.run(() => openAlbum(services, hasPartner, files)),
  } as const;
  if (!hasPartner) {
    return [
      { ...camera, place: 'panel', icon: 'assets/images/post_camera_29.svg' },
      { ...album, place: 'panel', icon: 'assets/images/post_album_29.svg' },
    ];
  }
  return [
    { ...camera, place: 'bar', icon: 'assets/svgs/convo_camera.svg' },
    { ...album, place: 'bar', icon: 'assets/svgs/convo_album.svg' },
    {
      place: 'bar',
      title: 'location',
      icon: 'assets/svgs/convo_location.svg',
      run: () => choosing.run(() => choosePlace(services)),
    },
    {
      place: 'panel',
      title: 'profileCard',
      icon: 'assets/svgs/convo_func_card.svg',
      run: () => choosing.run(chooseCard),
    },
    {
      place: 'panel',
      title: 'photoSwap',
      icon: 'assets/svgs/convo_func_exchange.svg',
      isNew: true,
      run: () => choosing.run(() => choosePhotoToSwap(services)),
    },
  ];
}

/** Lets the user pick a photo for a photo swap. To answer an existing swap, pass its `id`. */
export async function choosePhotoToSwap(services: RequiredServices, id = ''): Promise<MessageContent[]> {
  const [picked] = await pickImages(services, { max: 1 });
  const confirmed = picked && (await previewImage({ picture: picked }));
  return confirmed ? [ExchangeContent.create({ id, localPath: confirmed.picture.path })] : [];
}

/** A short video is sent without a preview, since the user has just recorded it. */
async function openCamera(services: RequiredServices): Promise<MessageContent[]> {
  const taken = await captureWithCamera(services, { allowVideo: true });
  if (!taken) return [];
  if (taken.kind === 'image') return [photoContent(taken)];
  return taken.duration > MAX_VIDEO_SECONDS ? trimVideo(taken) : [videoContent(taken)];
}

/**
 * A single photo opens in a preview. There, the user can choose to send it as a snap, which can be viewed
 * only once.
 */
async function openAlbum(
  services: RequiredServices,
  offersSnap: boolean,
  files?: readonly File[],
): Promise<MessageContent[]> {
  const picked = await pickImages(services, { max: MAX_FILES_AT_ONCE, allowVideo: true, files });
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

async function chooseCard(): Promise<MessageContent[]> {
  const contact = await chooseContact();
  if (!contact) return [];
  const { name, icon, value: text } = contact;
  return [ContactContent.create({ name, icon, text })];
}

async function choosePlace(services: RequiredServices): Promise<MessageContent[]> {
  if (!(await explainPermission(services, 'nearbySpots'))) return [];
  await new BlockingAction(services.reportError).run(() => services.location.locateWithTimeout());
  const place = await openNamedRoute('/other_common_map_choose', { snapsToNearestPlace: true });
  if (!place?.longitude || !place.latitude) return [];
  const { longitude: lng, latitude: lat, name, address } = place;
  return [LocationContent.create({ lng, lat, name: name || t('places'), address: address || t('location') })];
}
