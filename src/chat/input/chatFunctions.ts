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
/** The user has to trim longer videos. */
const MAX_VIDEO_SECONDS = 29;

/** What can be sent besides text. Group and support chats offer only the camera and the album. */
export function chatFunctions(
  services: RequiredServices,
  sender: MessageSender,
  isWithPerson: boolean,
): ChatFunction[] {
  /** Only one picker opens at a time, but the next one can open while the last choice is still being sent. */
  const choosing = new SingleFlight(async (choose: () => Promise<MessageContent[]>) => {
    if (!(await sender.ensureCanSend())) return;
    for (const content of await choose()) void sender.sendContent(content);
  });
  const run =
    (choose: (files?: readonly File[]) => Promise<MessageContent[]>): ChatFunction['run'] =>
    (files) =>
      choosing.run(() => choose(files));
  const camera = { title: 'takePhoto', run: run(() => openCamera(services)) } as const;
  const album = { title: 'album', run: run((files) => openAlbum(services, isWithPerson, files)) } as const;
  if (!isWithPerson) {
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
      run: run(() => choosePlace(services)),
    },
    { place: 'panel', title: 'profileCard', icon: 'assets/svgs/convo_func_card.svg', run: run(chooseCard) },
    {
      place: 'panel',
      title: 'photoSwap',
      icon: 'assets/svgs/convo_func_exchange.svg',
      isNew: true,
      run: run(() => choosePhotoToSwap(services)),
    },
  ];
}

/** Lets the user pick a photo for a photo swap. `id` is set when it answers the other person's offer. */
export async function choosePhotoToSwap(services: RequiredServices, id = ''): Promise<MessageContent[]> {
  const [picked] = await pickImages(services, { max: 1 });
  const shown = picked && (await previewImage({ picture: picked }));
  return shown ? [ExchangeContent.create({ id, localPath: shown.picture.path })] : [];
}

/** A short video is sent without a preview, since the user has just recorded it. */
async function openCamera(services: RequiredServices): Promise<MessageContent[]> {
  const taken = await captureWithCamera(services, { allowVideo: true });
  if (!taken) return [];
  if (taken.kind === 'image') return [photoContent(taken)];
  return taken.duration > MAX_VIDEO_SECONDS ? trimVideo(taken) : [videoContent(taken)];
}

/**
 * A single photo opens in a preview, where the user can turn it into a snap, which can be viewed only once.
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
  const shown = await previewImage({ picture: first, canBeSnap: offersSnap });
  if (!shown) return [];
  return [
    shown.isSnap ? FlameContent.create({ localPath: shown.picture.path }) : photoContent(shown.picture),
  ];
}

async function trimVideo(asset: GalleryAsset): Promise<MessageContent[]> {
  const video = (await openNamedRoute('/other_common_video_edit', { asset }))?.video;
  if (!video) return [];
  const { videoUrl, videoDuration: second, coverUrl, coverWidth, coverHeight } = video;
  return [
    VideoContent.create({ localPath: videoUrl, second, coverLocalPath: coverUrl, coverWidth, coverHeight }),
  ];
}

const videoContent = ({
  path: localPath,
  thumbnail: coverLocalPath,
  duration,
  width,
  height,
}: GalleryAsset) =>
  VideoContent.create({
    localPath,
    second: Math.max(duration, 1),
    coverLocalPath,
    coverWidth: width,
    coverHeight: height,
  });

async function chooseCard(): Promise<MessageContent[]> {
  const contact = await chooseContact();
  return contact
    ? [ContactContent.create({ name: contact.name, icon: contact.icon, text: contact.value })]
    : [];
}

async function choosePlace(services: RequiredServices): Promise<MessageContent[]> {
  if (!(await explainPermission(services, 'nearbySpots'))) return [];
  await new BlockingAction(services.reportError).run(() => services.location.locateWithTimeout());
  const place = await openNamedRoute('/other_common_map_choose', { snapsToNearestPlace: true });
  if (!place?.longitude || !place.latitude) return [];
  const { longitude: lng, latitude: lat, name, address } = place;
  return [LocationContent.create({ lng, lat, name: name || t('places'), address: address || t('location') })];
}

const photoContent = ({ width, height, path: localPath, thumbnail: coverLocalPath }: GalleryAsset) =>
  ImageContent.create({ width, height, localPath, coverLocalPath });
