import { type MouseEvent, type ReactNode, useRef } from 'react';
import styles from './BubbleMenuHandle.module.css';
import type { MenuState } from './MenuState';

interface BubbleMenuHandleProps {
  menu: MenuState;
  clientMsgNo: string;
  /** The name of the menu for those who can't see it. */
  label: string;
  children: ReactNode;
}

/** A bubble with its menu: a finger that rests on it opens that, as does a mouse's other button, or a key. */
export function BubbleMenuHandle({ menu, clientMsgNo, label, children }: BubbleMenuHandleProps) {
  const box = useRef<HTMLDivElement>(null);
  const toggle = (event: MouseEvent) => {
    const { type, pointerType } = event.nativeEvent as PointerEvent;
    // Whoever has marked some words wants the menu for those. Under a finger the phone marks one unasked.
    if (pointerType === 'touch') getSelection()?.empty();
    else if (type === 'contextmenu' && !getSelection()?.isCollapsed) return;
    event.preventDefault();
    menu.toggle(clientMsgNo, box.current!);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keyboards and screen readers have the button
    <div ref={box} className={styles.bubble} onContextMenu={toggle}>
      {children}
      <button
        type="button"
        className={styles.button}
        aria-label={label}
        aria-haspopup="menu"
        onClick={toggle}
      >
        …
      </button>
    </div>
  );
}
