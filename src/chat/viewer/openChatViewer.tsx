import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { ExchangeContent, ImageContent, VideoContent } from '@/im/contents';
import { saveVideo } from '@/media/saveVideo';
import { watermarkImageAndSave } from '@/media/watermarkImageAndSave';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import { VideoBars } from '@/ui_kit/viewer/VideoBars';
import type { Viewer, ViewerItem } from '@/ui_kit/viewer/Viewer';
import { smallPicture } from '../bubbles/ChatPicture';
import type { ChatModel } from '../model/ChatModel';
import styles from './openChatViewer.module.css';

interface ChatItem extends ViewerItem {
  clientMsgNo: string;
  /** Whose picture it is, for the mark on a saved one. */
  name: string;
}

/** How long, in ms, saving is offered. */
const OFFERED = 5000;

/** Shows a photo or video over the whole screen, with all others that are here of the chat beside it. */
export function openChatViewer(chat: ChatModel, shown: MessageRecord): Promise<void> {
  const items = chat.messages.all.flatMap((message) => itemOf(chat, message) ?? []);
  return openViewer({
    items,
    start: items.findIndex(({ clientMsgNo }) => clientMsgNo === shown.clientMsgNo),
    placeOf: (index) =>
      document.querySelector(`[data-testid="message_bubble_${items[index]?.clientMsgNo}"] [data-picture]`),
    bars: ChatBars,
    tapCloses: true,
  });
}

function itemOf(chat: ChatModel, message: MessageRecord): ChatItem | undefined {
  const { body, clientMsgNo, extra } = message;
  if (extra.revoke) return undefined;
  const known = { clientMsgNo, name: chat.senderOf(message).name };
  if (body.type === VideoContent.type) {
    const { localPath, url, coverLocalPath, coverUrl } = body;
    return { ...known, isVideo: true, url: localPath || url, origin: url, cover: coverLocalPath || coverUrl };
  }
  if (body.type === ImageContent.type) {
    const { localPath, coverLocalPath, url } = body;
    // What the chat shows is there at once.
    return { ...known, url: coverLocalPath || smallPicture(url), full: localPath || url, origin: url };
  }
  if (body.type !== ExchangeContent.type || extra.revoker === '') return undefined;
  return { ...known, url: body.localPath || body.url, origin: body.url };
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
  const { url, full = url, name, isVideo } = viewer.item;
  const [isOffered, setOffered] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setOffered(false), OFFERED);
    return () => clearTimeout(timer);
  }, []);
  if (!isOffered && !isVideo) return null;
  const save = () => (isVideo ? saveVideo(services, url) : watermarkImageAndSave(services, full, name));
  return (
    <Pressable className={styles.save} label={t(isVideo ? 'save' : 'saveImage')} onClick={save}>
      <Icon name="assets/svgs/download.svg" width={18} color="#ffffff" />
    </Pressable>
  );
});
