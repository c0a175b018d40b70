import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isSpent, type MessageRecord } from '@/im/client/store/records';
import { ExchangeContent, ImageContent, VideoContent } from '@/im/contents';
import { saveVideo } from '@/media/saveVideo';
import { watermarkImageAndSave } from '@/media/watermarkImageAndSave';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import { VideoBars } from '@/ui_kit/viewer/VideoBars';
import type { Viewer, ViewerItem } from '@/ui_kit/viewer/Viewer';
import { sentPicture } from '../bubbles/ChatPicture';
import type { ChatModel } from '../model/ChatModel';
import { isMediaExpired, isPhotoExpired } from '../model/mediaExpiry';
import styles from './openChatViewer.module.css';

interface ChatItem extends ViewerItem {
  clientMsgNo: string;
  /** Whose picture it is, for the mark on a saved one. */
  name: string;
}

/** How long, in ms, saving is offered. */
const OFFERED = 5000;

/** On either side of the one that opens. To find out whether an old one is still here takes a while. */
const NEIGHBOURS = 40;

/** Shows a photo or video over the whole screen, with the others that are here of the chat beside it. */
export async function openChatViewer(
  services: Pick<Services, 'openMedia'>,
  chat: ChatModel,
  shown: MessageRecord,
): Promise<void> {
  const all = chat.messages.all.flatMap((message) => itemOf(chat, message) ?? []);
  const isShown = ({ clientMsgNo }: ChatItem) => clientMsgNo === shown.clientMsgNo;
  const place = all.findIndex(isShown);
  const near = all.slice(Math.max(0, place - NEIGHBOURS), place + NEIGHBOURS + 1);
  const { top } = navigator;
  const areThere = await Promise.all(near.map((item) => isThere(services, item)));
  // Meanwhile its user has tapped once more, or gone on.
  if (navigator.top !== top) return;
  const items = near.filter((_, index) => areThere[index]);
  const start = items.findIndex(isShown);
  if (start < 0) return;
  await openViewer({
    items,
    start,
    thumbnailOf: (index) =>
      document.querySelector(`[data-testid="message_bubble_${items[index]?.clientMsgNo}"] [data-picture]`),
    isDeleted: ({ clientMsgNo }) => chat.messages.isGone(clientMsgNo),
    controls: ChatBars,
    closesOnTap: true,
  });
}

/** Of what has expired, only those can be seen whose picture the phone has kept. */
async function isThere({ openMedia }: Pick<Services, 'openMedia'>, item: ChatItem): Promise<boolean> {
  const { fromCacheOnly, url, cover = url, origin } = item;
  if (!fromCacheOnly) return true;
  const kept = [cover, origin].flatMap((address) => (address ? openMedia(address, true) : []));
  return Promise.any(kept).then(
    () => true,
    () => false,
  );
}

function itemOf(chat: ChatModel, message: MessageRecord): ChatItem | undefined {
  const { body, clientMsgNo, extra, timestamp } = message;
  if (extra.revoke || chat.authors.isFolded(message)) return undefined;
  const known = { clientMsgNo, name: chat.authors.of(message).name, fromCacheOnly: isPhotoExpired(message) };
  if (body.type === VideoContent.type) {
    const { localPath, url, coverLocalPath, coverUrl } = body;
    return {
      ...known,
      isVideo: true,
      url: localPath || url,
      origin: url,
      cover: coverLocalPath || sentPicture(coverUrl, 'small'),
      fromCacheOnly: isMediaExpired(timestamp),
    };
  }
  if (body.type !== ImageContent.type && (body.type !== ExchangeContent.type || !isSpent(message)))
    return undefined;
  const { localPath, url } = body;
  const [small, large] = [sentPicture(url, 'small'), sentPicture(url, 'large')];
  const cover = 'coverLocalPath' in body ? body.coverLocalPath : '';
  // What the chat shows is there at once, and may be all that is left of an old one.
  return {
    ...known,
    url: cover || small,
    fullSizeUrl: localPath || large,
    origin: known.fromCacheOnly ? small : large,
  };
}

const ChatBars = observer(function ChatBars({ viewer }: { viewer: Viewer<ChatItem> }) {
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
  const [isOffered, setOffered] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setOffered(false), OFFERED);
    return () => clearTimeout(timer);
  }, []);
  if (!isOffered && !isVideo) return null;
  const save = () =>
    isVideo ? saveVideo(services, url, origin) : watermarkImageAndSave(services, fullSizeUrl, name, origin);
  return (
    <Pressable className={styles.save} label={t(isVideo ? 'save' : 'saveImage')} onClick={save}>
      <Icon name="assets/svgs/download.svg" width={18} color="#ffffff" />
    </Pressable>
  );
});
