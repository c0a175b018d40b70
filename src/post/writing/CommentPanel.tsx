import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import { MAX_COMMENT_LENGTH } from './CommentDraft';
import styles from './CommentPanel.module.css';
import type { CommentPanelController } from './CommentPanelController';
import { useTallAttribute } from './useTallAttribute';

/** The panel shows the number of remaining characters when only this many are left. */
const COUNTDOWN_START = 20;
/** The height of the panel with a single line of text, in units of 1/375 of the screen width. */
const ROW_HEIGHT = 33;

/** The panel for writing a comment. It is at the bottom of the page, right above the keyboard. */
export const CommentPanel = observer(function CommentPanel({ panel }: { panel: CommentPanelController }) {
  const { draft } = panel;
  const { input, image } = draft;
  const foot = useRef<HTMLElement>(null);
  const box = useTallAttribute(ROW_HEIGHT);
  const sendText = () => {
    if (input.text !== '') void panel.send();
  };
  useBackHandler(panel.hide);
  useRestoreFocus(foot);
  useEffect(() => addOutsideTapListener(foot.current!, panel.hide), [panel]);
  return (
    <footer ref={foot} className={styles.foot} data-testid="comment_panel">
      <div ref={box} className={styles.box}>
        <div className={styles.content}>
          <RichInput
            input={input}
            hint={`${t('reply')} ${panel.recipientName}:`}
            action="done"
            onSubmit={sendText}
            className={styles.text}
            testId="comment_text_field"
          />
          {image && (
            <div className={styles.image}>
              <AppImage source="file" path={image} width={60} radius={6} />
              <Pressable className={styles.remove} label={t('deleteIt')} onClick={() => draft.removeImage()}>
                <AppImage source="asset" path="assets/images/comment_image_delete_15.svg" width={15} />
              </Pressable>
            </div>
          )}
          <Tools panel={panel} />
        </div>
      </div>
    </footer>
  );
});

const Tools = observer(function Tools({ panel }: { panel: CommentPanelController }) {
  const { draft, canAddImage } = panel;
  const charsLeft = MAX_COMMENT_LENGTH - draft.input.text.length;
  return (
    <div className={styles.tools}>
      {charsLeft <= COUNTDOWN_START && (
        <span className={styles.left} data-full={charsLeft <= 0}>
          {charsLeft}
        </span>
      )}
      <Pressable label="@" onClick={() => void panel.pickMention()}>
        <Icon name="assets/images/comment_at_23.svg" width={23} />
      </Pressable>
      <Pressable label={t('image')} disabled={!canAddImage} onClick={() => void panel.pickImage()}>
        <Icon name="assets/images/comment_image_23.svg" width={23} />
        <AppImage
          className={styles.member}
          source="asset"
          path="assets/images/icon_mark_vip.svg"
          width={14}
          height={9}
        />
      </Pressable>
      <Pressable className={styles.send} disabled={draft.isEmpty} onClick={() => void panel.send()}>
        {t('send')}
      </Pressable>
    </div>
  );
});

/** Returns the root element of the page that contains the panel. */
const pageOf = (panel: HTMLElement) => panel.closest<HTMLElement>('[data-route]')!;

/**
 * When the panel closes, focuses the element that was focused before, or else the first button at the bottom
 * of the page. Otherwise users of a keyboard or screen reader would start again at the top of the page.
 */
function useRestoreFocus(foot: RefObject<HTMLElement | null>): void {
  const [previous] = useState(() => document.activeElement as HTMLElement);
  const [focusVisible] = useState(() => previous.matches(':focus-visible'));
  useLayoutEffect(() => {
    const panel = foot.current!;
    const page = pageOf(panel);
    return () => {
      const { activeElement, body } = document;
      if (activeElement !== body && !panel.contains(activeElement)) return;
      queueMicrotask(() => {
        const pageFoot = [...page.querySelectorAll('footer')].at(-1);
        const next = previous.isConnected ? previous : pageFoot?.querySelector('button');
        next?.focus({ preventScroll: true, focusVisible });
      });
    };
  }, [foot, previous, focusVisible]);
}

/**
 * Calls the listener when the user taps the page outside the panel. Taps on buttons and links are ignored.
 */
function addOutsideTapListener(panel: HTMLElement, listener: () => void): () => void {
  const page = pageOf(panel);
  const onClick = (event: MouseEvent) => {
    const tapped = event.target as Element;
    if (panel.contains(tapped) || tapped.closest('button, [role="link"]')) return;
    event.stopPropagation();
    listener();
  };
  page.addEventListener('click', onClick, { capture: true });
  return () => page.removeEventListener('click', onClick, { capture: true });
}
