import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isOpened, type MessageRecord } from '@/im/client/store/records';
import { ExchangeContent, ImageContent, VideoContent } from '@/im/contents';
import { saveVideo } from '@/media/saveVideo';
import { watermarkImageAndSave } from '@/media/watermarkImageAndSave';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import { VideoBars } from '@/ui_kit/viewer/VideoBars';
import type { Viewer, ViewerItem } from '@/ui_kit/viewer/Viewer';
import { resizedImageUrl } from '../bubbles/ChatPicture';
import type { ChatModel } from '../model/ChatModel';
import { isMediaExpired, isPhotoExpired } from '../model/mediaExpiry';
import styles from './openChatViewer.module.css';

interface ChatItem extends ViewerItem {
  clientMsgNo: string;
  /** The sender's name, for the watermark on a saved photo. */
  name: string;
}

/** How long the save button of a photo stays visible. */
const SAVE_BUTTON_MS = 5000;

/** Limits the photos on either side of the first one, because checking expired ones is slow. */
const MAX_NEIGHBOURS = 40;

/** Opens the full-screen viewer at a photo or video. The user can swipe to the others in the chat. */
export async function openChatViewer(
  services: Pick<Services, 'openMedia'>,
  chat: ChatModel,
  shown: MessageRecord,
): Promise<void> {
  const all = chat.messages.all.flatMap((message) => itemOf(chat, message) ?? []);
  const isShown = ({ clientMsgNo }: ChatItem) => clientMsgNo === shown.clientMsgNo;
  const index = all.findIndex(isShown);
  const near = all.slice(Math.max(0, index - MAX_NEIGHBOURS), index + MAX_NEIGHBOURS + 1);
  const { top } = navigator;
  const areAvailable = await Promise.all(near.map((item) => isAvailable(services, item)));
  // In the meantime, the user has tapped again or opened another page.
  if (navigator.top !== top) return;
  const items = near.filter((_, position) => areAvailable[position]);
  const start = items.findIndex(isShown);
  if (start < 0) return;
  await openViewer({
    items,
    start,
    thumbnailOf: (index) =>
      document.querySelector(`[data-testid="message_bubble_${items[index]?.clientMsgNo}"] [data-picture]`),
    isDeleted: ({ clientMsgNo }) => chat.messages.isGone(clientMsgNo),
    controls: ChatControls,
    closesOnTap: true,
  });
}

/** Expired photos and videos are only available if this phone has cached them. */
async function isAvailable({ openMedia }: Pick<Services, 'openMedia'>, item: ChatItem): Promise<boolean> {
  const { fromCacheOnly, url, cover = url, origin } = item;
  if (!fromCacheOnly) return true;
  const cached = [cover, origin].flatMap((address) =>
    address ? openMedia(address, { fromCacheOnly: true }) : [],
  );
  return Promise.any(cached).then(
    () => true,
    () => false,
  );
}

function itemOf(chat: ChatModel, message: MessageRecord): ChatItem | undefined {
  const { body, clientMsgNo, extra, timestamp } = message;
  if (extra.revoke || chat.authors.isFolded(message)) return undefined;
  const item = { clientMsgNo, name: chat.authors.of(message).name, fromCacheOnly: isPhotoExpired(message) };
  if (body.type === VideoContent.type) {
    const { localPath, url, coverLocalPath, coverUrl } = body;
    return {
      ...item,
      isVideo: true,
      url: localPath || url,
      origin: url,
      cover: coverLocalPath || resizedImageUrl(coverUrl, 'small'),
      fromCacheOnly: isMediaExpired(timestamp),
    };
  }
  const isOpenSwap = body.type === ExchangeContent.type && isOpened(message);
  if (body.type !== ImageContent.type && !isOpenSwap) return undefined;
  const { localPath, url } = body;
  const [small, large] = [resizedImageUrl(url, 'small'), resizedImageUrl(url, 'large')];
  const cover = 'coverLocalPath' in body ? body.coverLocalPath : '';
  // The chat has already loaded the small version, so the viewer shows it first. For an expired photo, it is
  // the only one that may be cached.
  return {
    ...item,
    url: cover || small,
    fullSizeUrl: localPath || large,
    origin: item.fromCacheOnly ? small : large,
  };
}

const ChatControls = observer(function ChatControls({ viewer }: { viewer: Viewer<ChatItem> }) {
  return (
    <>
      {viewer.item.isVideo && <VideoBars viewer={viewer} />}
      <SaveButton viewer={viewer} />
    </>
  );
});

const SaveButton = observer(function SaveButton({ viewer }: { viewer: Viewer<ChatItem> }) {
  const services = useServices();
  const { url, fullSizeUrl = url, origin, name, isVideo } = viewer.item;
  const [isRecentlyOpened, setRecentlyOpened] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setRecentlyOpened(false), SAVE_BUTTON_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isRecentlyOpened && !isVideo) return null;
  const save = () =>
    isVideo ? saveVideo(services, url, origin) : watermarkImageAndSave(services, fullSizeUrl, name, origin);
  return (
    <Pressable className={styles.save} label={t(isVideo ? 'save' : 'saveImage')} onClick={save}>
      <Icon name="assets/svgs/download.svg" width={18} color="#ffffff" />
    </Pressable>
  );
});
