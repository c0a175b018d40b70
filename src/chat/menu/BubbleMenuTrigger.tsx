import { type MouseEvent, type ReactNode, useRef } from 'react';
import styles from './BubbleMenuTrigger.module.css';
import type { MenuState } from './MenuState';

interface BubbleMenuTriggerProps {
  menu: MenuState;
  clientMsgNo: string;
  /** The name of the menu for screen readers. */
  label: string;
  children: ReactNode;
}

/**
 * Opens the menu of a bubble after a long press or a right click. Keyboard users have a separate button for
 * it.
 */
export function BubbleMenuTrigger({ menu, clientMsgNo, label, children }: BubbleMenuTriggerProps) {
  const box = useRef<HTMLDivElement>(null);
  const toggle = (event: MouseEvent) => {
    const { type, pointerType } = event.nativeEvent as PointerEvent;
    // A right click on selected text opens the browser's own menu. On touch screens, the long press itself
    // has selected a word, so clear that selection.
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
