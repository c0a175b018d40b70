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
import { useMarkedWhenTall } from './useMarkedWhenTall';

/** In its last characters the field tells how many are left. */
const NEARLY_FULL = 20;

/** Where a comment is written. It stands at the foot of its page, right above the keyboard. */
export const CommentPanel = observer(function CommentPanel({ panel }: { panel: CommentPanelController }) {
  const { draft } = panel;
  const { input, image } = draft;
  const foot = useRef<HTMLElement>(null);
  const box = useMarkedWhenTall(33);
  useBackHandler(panel.hide);
  useWayBack(foot);
  useEffect(() => onTapBeside(foot.current!, panel.hide), [panel]);
  const left = MAX_COMMENT_LENGTH - input.text.length;
  return (
    <footer ref={foot} className={styles.foot} data-testid="comment_panel">
      <div ref={box} className={styles.box}>
        <div className={styles.content}>
          <RichInput
            input={input}
            hint={`${t('reply')} ${panel.answeredName}:`}
            action="done"
            onSubmit={() => input.text !== '' && void panel.send()}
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
          <div className={styles.tools}>
            {left <= NEARLY_FULL && (
              <span className={styles.left} data-full={left === 0}>
                {left}
              </span>
            )}
            <Pressable label="@" onClick={() => void panel.pickMention()}>
              <Icon name="assets/images/comment_at_23.svg" width={23} />
            </Pressable>
            <Pressable
              label={t('image')}
              disabled={!panel.mayAddImage}
              onClick={() => void panel.pickImage()}
            >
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
        </div>
      </div>
    </footer>
  );
});

/** Whoever goes by keys or by ear goes on from where he began to write, or from the page's foot. */
function useWayBack(foot: RefObject<HTMLElement | null>): void {
  const [start] = useState(() => document.activeElement as HTMLElement);
  const [focusVisible] = useState(() => start.matches(':focus-visible'));
  useLayoutEffect(() => {
    const panel = foot.current!;
    const page = panel.closest('[data-route]')!;
    return () => {
      const { activeElement, body } = document;
      if (activeElement !== body && !panel.contains(activeElement)) return;
      queueMicrotask(() => {
        const pageFoot = [...page.querySelectorAll('footer')].at(-1);
        const next = start.isConnected ? start : pageFoot?.querySelector('button');
        next?.focus({ preventScroll: true, focusVisible });
      });
    };
  }, [foot, start, focusVisible]);
}

/** A tap on the page that means no control there: it closes the panel, and nothing beneath hears of it. */
function onTapBeside(panel: HTMLElement, listener: () => void): () => void {
  const page = panel.closest<HTMLElement>('[data-route]')!;
  const onClick = (event: MouseEvent) => {
    const tapped = event.target as Element;
    if (panel.contains(tapped) || tapped.closest('button, [role="link"]')) return;
    event.stopPropagation();
    listener();
  };
  page.addEventListener('click', onClick, true);
  return () => page.removeEventListener('click', onClick, true);
}
