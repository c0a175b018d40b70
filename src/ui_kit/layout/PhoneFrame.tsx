import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { texts } from '@/app/texts/texts';
import { dragSideways } from './dragSideways';
import styles from './PhoneFrame.module.css';
import { preventHistorySwipe } from './preventHistorySwipe';
import { StatusBar } from './StatusBar';

/**
 * The screen that the app is drawn on. A phone gives all of its own; a desktop window shows a phone with its own
 * status bar. Everything inside measures in the units that are set here.
 */
export const PhoneFrame = observer(function PhoneFrame({ children }: { children: ReactNode }) {
  const desk = useRef<HTMLDivElement>(null);
  const phone = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => keepFullHeight(desk.current!), []);
  useEffect(() => preventHistorySwipe(phone.current!), []);
  useEffect(() => dragSideways(phone.current!), []);
  useEffect(() => preventPictureMenu(phone.current!), []);
  return (
    <div ref={desk} className={styles.desk}>
      <div ref={phone} className={styles.phone}>
        {/* The phone's own messages and other companies' screens find it by its id. */}
        <div
          id="screen"
          className={styles.screen}
          lang={texts.language === 'en' ? 'en' : 'zh-CN'}
          data-testid="screen"
        >
          {children}
          <StatusBar />
        </div>
      </div>
    </div>
  );
});

/** A keyboard takes part of the screen, but nothing on it may shrink for that: heights go by the whole screen. */
function keepFullHeight(desk: HTMLElement): () => void {
  let full = 0;
  let last = { width: 0, height: 0 };
  const observer = new ResizeObserver(() => {
    const [width, height] = [desk.clientWidth, desk.clientHeight];
    // Nobody types while another app takes half of the screen, and that half is all there is then.
    const isKeyboard = width === last.width && height < full && (height > last.height || isTyping());
    last = { width, height };
    if (isKeyboard) return;
    full = height;
    desk.style.setProperty('--full-height', `${height}px`);
  });
  observer.observe(desk);
  return () => observer.disconnect();
}

/** Also on a website within the app, which doesn't tell. */
const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable], iframe') ?? false;

/**
 * Under a finger that rests on a picture a browser offers to save it, also where its owner doesn't want that. On a
 * sticker in a text field it offers to paste.
 */
function preventPictureMenu(phone: HTMLElement): () => void {
  const prevent = (event: Event) => {
    const target = event.target as HTMLElement;
    if (target.matches('img, video') && !target.isContentEditable) event.preventDefault();
  };
  phone.addEventListener('contextmenu', prevent);
  return () => phone.removeEventListener('contextmenu', prevent);
}
