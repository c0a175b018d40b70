import { SingleFlight } from '@/app/SingleFlight';
import type { MessageContent } from '@/im/contents';
import type { ChatFunction } from './ChatInputTarget';
import {
  chooseContactCard,
  chooseFromAlbum,
  choosePhotoToSwap,
  choosePlace,
  type PickerServices,
  takePhotoOrVideo,
} from './chooseContent';
import type { MessageSender } from './MessageSender';

/**
 * Returns the buttons for everything that isn't text. Group and support chats offer only the camera and the
 * album.
 */
export function chatFunctions(
  services: PickerServices,
  sender: MessageSender,
  hasPartner: boolean,
): ChatFunction[] {
  // Only one picker can be open at a time. Don't wait until the chosen content is sent, so that the user can
  // open the next picker immediately.
  const choosing = new SingleFlight(async (choose: () => Promise<MessageContent[]>) => {
    if (!(await sender.ensureCanSend())) return;
    for (const content of await choose()) void sender.sendContent(content);
  });
  const camera = { title: 'takePhoto', run: () => choosing.run(() => takePhotoOrVideo(services)) } as const;
  const album = {
    title: 'album',
    acceptsFiles: true,
    run: (files?: readonly File[]) => choosing.run(() => chooseFromAlbum(services, hasPartner, files)),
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
      run: () => choosing.run(chooseContactCard),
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
