import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { ImageContent, type MessageContent } from '@/im/contents';
import { captureWithCamera } from '@/media/captureWithCamera';
import { pickImages } from '@/media/pickImages';
import { previewImage } from '@/media/previewImage';
import type { ChatFunction } from './ChatInputTarget';

interface Sender {
  /** False when the user may not write; he has been told why. */
  mayWrite(): Promise<boolean>;
  sendContent(content: MessageContent): Promise<unknown>;
}

/** The buttons that send a photo, taken now or from the album. */
export function photoFunctions(services: Pick<Services, 'store'>, sender: Sender): ChatFunction[] {
  let choosing = false;
  const send = (choose: () => Promise<GalleryAsset | undefined>) => async () => {
    if (choosing) return;
    choosing = true;
    try {
      const photo = (await sender.mayWrite()) && (await choose());
      // The next one can be chosen while this one is on its way.
      if (photo) void sendPhoto(photo);
    } finally {
      choosing = false;
    }
  };
  const sendPhoto = ({ width, height, path }: GalleryAsset) =>
    sender.sendContent(ImageContent.create({ width, height, localPath: path }));
  const chooseFromAlbum = async () => {
    const [picked] = await pickImages(services, { max: 1 });
    return picked && previewImage(picked);
  };
  return [
    {
      place: 'bar',
      title: 'takePhoto',
      icon: 'assets/svgs/convo_camera.svg',
      run: send(() => captureWithCamera(services)),
    },
    {
      place: 'bar',
      title: 'album',
      icon: 'assets/svgs/convo_album.svg',
      run: send(chooseFromAlbum),
    },
  ];
}
