import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { Icon } from '@/ui_kit/images/Icon';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import type { ChatModel } from '../model/ChatModel';
import styles from './BubbleMenu.module.css';
import { menuActions } from './menuActions';
import { placeMenu } from './placeMenu';

/** What can be done with a message, beside its bubble. */
export const BubbleMenu = observer(function BubbleMenu({ chat }: { chat: ChatModel }) {
  const { menu } = chat;
  const message = menu.clientMsgNo && chat.messages.get(menu.clientMsgNo);
  return message && !message.extra.revoke ? (
    <OpenMenu key={menu.clientMsgNo} chat={chat} message={message} />
  ) : null;
});

interface OpenMenuProps {
  chat: ChatModel;
  message: MessageRecord;
}

const OpenMenu = observer(function OpenMenu({ chat, message }: OpenMenuProps) {
  const { menu, composer } = chat;
  // They stay as they are when the message arrives meanwhile: a finger may be on its way to one of them.
  const [actions] = useState(() => menuActions(chat, message));
  const box = useRef<HTMLDivElement>(null);
  const close = () => menu.close();
  useBackHandler(close);
  // Its message moves with each new one, with the keyboard and with the window.
  useLayoutEffect(() => {
    let frame = 0;
    const follow = () => {
      frame = requestAnimationFrame(follow);
      const { anchor } = menu;
      if (isInSight(anchor!)) placeBeside(anchor!, box.current!, composer.panels.keyboard.currentHeight > 0);
      else menu.close();
    };
    follow();
    return () => cancelAnimationFrame(frame);
  }, [menu, composer]);
  useLayoutEffect(() => {
    const [items, before] = [box.current!, document.activeElement as HTMLElement];
    // The phone's keyboard would go with the focus, and all messages would move.
    if (composer.panels.keyboard.currentHeight > 0) return undefined;
    items.focus({ preventScroll: true });
    return () => {
      // Whoever came by keys goes on from there.
      if (items.contains(document.activeElement) && menu.anchor!.contains(before)) before.focus();
    };
  }, [menu, composer]);
  return (
    <div
      ref={box}
      role="menu"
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

function isInSight(bubble: Element): boolean {
  const list = bubble.closest('[role="log"]')?.getBoundingClientRect();
  const { top, bottom } = bubble.getBoundingClientRect();
  return list !== undefined && bottom > list.top && top < list.bottom;
}

function placeBeside(bubble: Element, menu: HTMLElement, hasKeyboard: boolean): void {
  const { style, dataset, offsetWidth, offsetHeight, offsetParent } = menu;
  const place = placeMenu(bubble.getBoundingClientRect(), {
    menu: { width: offsetWidth, height: offsetHeight },
    room: offsetParent!.getBoundingClientRect(),
    end: bubble.closest('[role="log"]')!.getBoundingClientRect().bottom,
    unit: pixelsPerUnit(menu),
    hasKeyboard,
  });
  style.left = `${place.left}px`;
  style.top = `${place.top}px`;
  style.setProperty('--arrow', `${place.arrow}px`);
  dataset.below = String(place.isBelow);
}
