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
import { findRow } from '../list/messageElements';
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

/**
 * How many photos and videos the user can reach by swiping in each direction. A higher limit would delay the
 * viewer, because the app first checks which expired files are cached.
 */
const MAX_NEIGHBORS = 40;

/** Opens the full-screen viewer at a photo or video. The user can swipe to others from the same chat. */
export async function openChatViewer(
  services: Pick<Services, 'openMedia'>,
  chat: ChatModel,
  shown: MessageRecord,
): Promise<void> {
  const all = chat.messages.all.flatMap((message) => itemOf(chat, message) ?? []);
  const isShown = ({ clientMsgNo }: ChatItem) => clientMsgNo === shown.clientMsgNo;
  const index = all.findIndex(isShown);
  const near = all.slice(Math.max(0, index - MAX_NEIGHBORS), index + MAX_NEIGHBORS + 1);
  const { top } = navigator;
  const areAvailable = await Promise.all(near.map((item) => isAvailable(services, item)));
  // Do nothing if the user has tapped again or opened another page in the meantime.
  if (navigator.top !== top) return;
  const items = near.filter((_, position) => areAvailable[position]);
  const start = items.findIndex(isShown);
  if (start < 0) return;
  await openViewer({
    items,
    start,
    thumbnailOf: (index) =>
      findRow(document, items[index]?.clientMsgNo ?? '')?.querySelector('[data-picture]') ?? null,
    isDeleted: ({ clientMsgNo }) => chat.messages.isGone(clientMsgNo),
    controls: ChatControls,
    closesOnTap: true,
  });
}

/** Expired photos and videos are only available if this phone has cached them. */
async function isAvailable({ openMedia }: Pick<Services, 'openMedia'>, item: ChatItem): Promise<boolean> {
  const { fromCacheOnly, url, cover = url, webReference = '' } = item;
  if (!fromCacheOnly) return true;
  const sources = [cover, webReference].filter((source) => source !== '');
  try {
    await Promise.any(sources.map((source) => openMedia(source, { fromCacheOnly: true })));
    return true;
  } catch {
    return false;
  }
}

/** Returns undefined if the message has no photo or video that the user may see. */
function itemOf(chat: ChatModel, message: MessageRecord): ChatItem | undefined {
  const { body, clientMsgNo, extra } = message;
  if (extra.revoke || chat.authors.isCollapsed(message)) return undefined;
  const { name } = chat.authors.of(message);
  if (body.type === VideoContent.type)
    return { clientMsgNo, name, ...videoItem(body, isMediaExpired(message.timestamp)) };
  const isPhoto =
    body.type === ImageContent.type || (body.type === ExchangeContent.type && isOpened(message));
  return isPhoto ? { clientMsgNo, name, ...photoItem(body, isPhotoExpired(message)) } : undefined;
}

function videoItem(
  { localPath, url, coverLocalPath, coverUrl }: VideoContent,
  isExpired: boolean,
): ViewerItem {
  return {
    isVideo: true,
    url: localPath || url,
    webReference: url,
    cover: coverLocalPath || resizedImageUrl(coverUrl, 'small'),
    fromCacheOnly: isExpired,
  };
}

/**
 * The viewer shows the small version of a photo first, because the chat has already loaded it. For expired
 * photos, the large version may no longer be available.
 */
function photoItem(photo: ImageContent | ExchangeContent, isExpired: boolean): ViewerItem {
  const small = resizedImageUrl(photo.url, 'small');
  const large = resizedImageUrl(photo.url, 'large');
  const localThumbnail = 'coverLocalPath' in photo ? photo.coverLocalPath : '';
  return {
    url: localThumbnail || small,
    fullSizeUrl: photo.localPath || large,
    webReference: isExpired ? small : large,
    fromCacheOnly: isExpired,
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
  const { url, fullSizeUrl = url, webReference, name, isVideo } = viewer.item;
  const [isRecentlyOpened, setRecentlyOpened] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setRecentlyOpened(false), SAVE_BUTTON_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isRecentlyOpened && !isVideo) return null;
  const save = () =>
    isVideo
      ? saveVideo(services, url, webReference)
      : watermarkImageAndSave(services, fullSizeUrl, name, webReference);
  return (
    <Pressable className={styles.save} label={t(isVideo ? 'save' : 'saveImage')} onClick={save}>
      <Icon name="assets/svgs/download.svg" width={18} color="#ffffff" />
    </Pressable>
  );
});
