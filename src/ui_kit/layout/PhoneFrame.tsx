import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { texts } from '@/app/texts/texts';
import { addMouseScrolling } from './addMouseScrolling';
import styles from './PhoneFrame.module.css';
import { preventHistorySwipe } from './preventHistorySwipe';
import { StatusBar } from './StatusBar';

/** The app's screen. In a desktop window, it looks like a phone with a status bar. */
export const PhoneFrame = observer(function PhoneFrame({ children }: { children: ReactNode }) {
  const desk = useRef<HTMLDivElement>(null);
  const phone = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => keepFullHeight(desk.current!), []);
  useEffect(() => preventHistorySwipe(phone.current!), []);
  useEffect(() => addMouseScrolling(phone.current!), []);
  useEffect(() => preventImageMenu(phone.current!), []);
  return (
    <div ref={desk} className={styles.desk}>
      <div ref={phone} className={styles.phone}>
        {/* Simulated dialogs of the phone and of vendors' SDKs find the screen and the app by their ids. */}
        <div
          id="screen"
          className={styles.screen}
          lang={texts.language === 'en' ? 'en' : 'zh-CN'}
          data-testid="screen"
        >
          <div id="app" className={styles.app}>
            {children}
          </div>
          <StatusBar />
        </div>
      </div>
    </div>
  );
});

/** Sets `--full-height` to the screen's height without an open keyboard. Returns a disposer. */
function keepFullHeight(desk: HTMLElement): () => void {
  let fullHeight = 0;
  let last = { width: 0, height: 0 };
  const observer = new ResizeObserver(() => {
    const [width, height] = [desk.clientWidth, desk.clientHeight];
    // If the height shrinks while no text field has the focus, the cause is a split screen and not the
    // keyboard.
    const isKeyboard = width === last.width && height < fullHeight && (height > last.height || isTyping());
    last = { width, height };
    if (isKeyboard) return;
    fullHeight = height;
    desk.style.setProperty('--full-height', `${height}px`);
  });
  observer.observe(desk);
  return () => observer.disconnect();
}

/** Whether a text field has the focus. A focused iframe counts too, because it may contain the text field. */
const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable], iframe') ?? false;

/**
 * Disables the browser's context menu for pictures, which would let users save protected pictures. Stickers
 * in a text field keep the menu, because users need it to paste. Returns a disposer.
 */
function preventImageMenu(phone: HTMLElement): () => void {
  const prevent = (event: Event) => {
    const target = event.target as HTMLElement;
    if (target.matches('img, video') && !target.isContentEditable) event.preventDefault();
  };
  phone.addEventListener('contextmenu', prevent);
  return () => phone.removeEventListener('contextmenu', prevent);
}
