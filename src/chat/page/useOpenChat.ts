/*
 * Connects a chat's model to the page that shows it. The page controller gets its chat from
 * `openChat`, which may return a preloaded one, and an effect then reports to `chat.visibility`
 * whether the page is on view.
 */
import { reaction } from 'mobx';
import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useClose, useLayer, usePageController } from '@/app/navigation/useLayer';
import { prefetchScreens } from '@/media/prefetchScreens';
import type { ChatModel, PersonChat } from '../model/ChatModel';
import { type ChatKind, personChat } from '../model/chatKinds';
import { openChat } from '../model/prepareChat';
import { chatScreens } from './chatScreens';

export function useOpenPersonChat(channelId: string, clientMsgNo?: string): PersonChat {
  const chat = useOpenChat(personChat, channelId, clientMsgNo);
  if (!isPersonChat(chat)) throw new Error('A chat with a person must have a partner');
  return chat;
}

const isPersonChat = (chat: ChatModel): chat is PersonChat => chat.partner !== undefined;

/** Opens a chat for the current page, and tells the chat whether another page covers the current one. */
export function useOpenChat(kind: ChatKind, channelId: string, clientMsgNo?: string): ChatModel {
  const layer = useLayer();
  const close = useClose();
  const chat = usePageController((services) => openChat(services, kind, channelId, { clientMsgNo, close }));
  useEffect(() => {
    // Yields false until the layer has settled, then 'shown' or 'covered'. MobX runs the effect
    // only when this value changes, and `fireImmediately` handles a layer that has already
    // settled.
    const stopObserving = reaction(
      () => layer.isSettled && (navigator.isCovered(layer) ? 'covered' : 'shown'),
      (state) => {
        if (!state) return;
        chat.visibility.onPageShown(state === 'shown');
        prefetchScreens(Object.values(chatScreens));
      },
      { fireImmediately: true },
    );
    // Stops observing first, so that no later layer change can report the page as shown after it
    // was reported hidden.
    return () => {
      stopObserving();
      chat.visibility.onPageShown(false);
    };
  }, [layer, chat]);
  return chat;
}
