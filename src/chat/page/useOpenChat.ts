import { reaction } from 'mobx';
import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useClose, useLayer, usePageController } from '@/app/navigation/useLayer';
import { prefetchScreens } from '@/media/prefetchScreens';
import type { ChatModel } from '../model/ChatModel';
import type { ChatKind } from '../model/chatKinds';
import { openChat } from '../model/prepareChat';
import { chatScreens } from './chatScreens';

/** The chat of a page, which is told when the page can be seen. */
export function useOpenChat(kind: ChatKind, channelId: string, clientMsgNo?: string): ChatModel {
  const layer = useLayer();
  const leave = useClose();
  const chat = usePageController((services) => openChat(services, kind, { channelId, clientMsgNo, leave }));
  useEffect(() => {
    const stopFollowing = reaction(
      () => layer.isSettled && (navigator.isCovered(layer) ? 'covered' : 'shown'),
      (sight) => {
        if (!sight) return;
        chat.readReceipts.onPageShown(sight === 'shown');
        prefetchScreens(Object.values(chatScreens));
      },
      { fireImmediately: true },
    );
    return () => {
      stopFollowing();
      chat.readReceipts.onPageShown(false);
    };
  }, [layer, chat]);
  return chat;
}
