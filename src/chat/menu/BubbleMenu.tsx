import { observer } from 'mobx-react-lite';
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { Icon } from '@/ui_kit/images/Icon';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import type { PhoneKeyboard } from '../input/PhoneKeyboard';
import { listAround } from '../list/messageElements';
import type { ChatModel } from '../model/ChatModel';
import styles from './BubbleMenu.module.css';
import { menuActions } from './menuActions';
import { placeMenu } from './placeMenu';

/** The open menu of a message, next to its bubble. */
export const BubbleMenu = observer(function BubbleMenu({ chat }: { chat: ChatModel }) {
  const { current } = chat.menu;
  const message = current && chat.messages.get(current.clientMsgNo);
  if (!message || message.extra.revoke) return null;
  return <OpenMenu key={current.clientMsgNo} chat={chat} message={message} bubble={current.bubble} />;
});

interface OpenMenuProps {
  chat: ChatModel;
  message: MessageRecord;
  bubble: Element;
}

const OpenMenu = observer(function OpenMenu({ chat, message, bubble }: OpenMenuProps) {
  const { keyboard } = chat.composer.panels;
  // Keep the same actions while the menu is open. If they changed, for example because the message was sent,
  // the user could tap the wrong one.
  const [actions] = useState(() => menuActions(chat, message));
  const box = useRef<HTMLDivElement>(null);
  const { close } = chat.menu;
  useBackHandler(close);
  useStayNextToBubble(box, bubble, keyboard, close);
  useFocusWhileOpen(box, bubble, keyboard);
  return (
    <div
      ref={box}
      role="menu"
      aria-orientation="horizontal"
      tabIndex={-1}
      className={styles.menu}
      data-testid="bubble_menu"
      onMouseDown={(event) => event.preventDefault()}
    >
      {actions.map(({ title, icon, run }) => (
        <button
          key={title}
          type="button"
          role="menuitem"
          className={styles.item}
          onClick={() => {
            close();
            run();
          }}
        >
          <Icon name={icon} width={22} />
          {t(title)}
        </button>
      ))}
    </div>
  );
});

/** Moves the menu with its bubble, and closes the menu when the bubble is scrolled out of view. */
function useStayNextToBubble(
  box: RefObject<HTMLElement | null>,
  bubble: Element,
  keyboard: PhoneKeyboard,
  close: () => void,
): void {
  useLayoutEffect(() => {
    let frame = 0;
    const updatePosition = () => {
      frame = requestAnimationFrame(updatePosition);
      if (isVisible(bubble)) moveTo(bubble, box.current!, keyboard.currentHeight > 0);
      else close();
    };
    updatePosition();
    return () => cancelAnimationFrame(frame);
  }, [box, bubble, keyboard, close]);
}

/**
 * Moves the focus to the menu. If the user opened the menu with the bubble's button, the focus returns to the
 * button afterwards.
 */
function useFocusWhileOpen(
  box: RefObject<HTMLElement | null>,
  bubble: Element,
  keyboard: PhoneKeyboard,
): void {
  useLayoutEffect(() => {
    // Leave the focus in the text field while the on-screen keyboard is open. Otherwise, the keyboard would
    // close and all messages would move.
    if (keyboard.currentHeight > 0) return undefined;
    const items = box.current!;
    const previousFocus = document.activeElement as HTMLElement;
    items.focus({ preventScroll: true });
    return () => {
      const isFocused = items.contains(document.activeElement);
      if (isFocused && bubble.contains(previousFocus)) previousFocus.focus();
    };
  }, [box, bubble, keyboard]);
}

function isVisible(bubble: Element): boolean {
  const list = listAround(bubble)?.getBoundingClientRect();
  const { top, bottom } = bubble.getBoundingClientRect();
  return list !== undefined && bottom > list.top && top < list.bottom;
}

function moveTo(bubble: Element, menu: HTMLElement, hasKeyboard: boolean): void {
  const { style, dataset, offsetWidth, offsetHeight, offsetParent } = menu;
  const place = placeMenu(bubble.getBoundingClientRect(), {
    menu: { width: offsetWidth, height: offsetHeight },
    screen: offsetParent!.getBoundingClientRect(),
    listBottom: listAround(bubble)!.getBoundingClientRect().bottom,
    pixelsPerUnit: pixelsPerUnit(menu),
    hasKeyboard,
  });
  style.left = `${place.left}px`;
  style.top = `${place.top}px`;
  style.setProperty('--arrow', `${place.arrow}px`);
  dataset.below = String(place.isBelow);
}
