import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Spinner } from '@/ui_kit/buttons/Spinner';
import { AppImage } from '@/ui_kit/images/AppImage';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { Page } from '@/ui_kit/layout/Page';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import styles from './VideoCoverStep.module.css';
import type { VideoEditController } from './VideoEditController';

/** The last step: which moment stands for the video until it plays. */
export const VideoCoverStep = observer(function VideoCoverStep({ editor }: { editor: VideoEditController }) {
  const { frames, frameCount, selectedFrame, isLandscape, asset, finish } = editor;
  const chosen = useObjectUrl(frames[selectedFrame]);
  const isWaiting = frames.length === 0 && frameCount > 0;
  return (
    <Page
      background="black"
      statusBar="light"
      title={t('chooseCover')}
      start={<NavBackButton color="#ffffff" />}
      scrolls={false}
      testId="video_cover"
      bottom={
        <footer className={styles.bottom}>
          <FrameStrip editor={editor} />
          <GradientActionButton width={115} height={36} radius={18} onClick={finish}>
            {t('next')}
          </GradientActionButton>
        </footer>
      }
    >
      <div className={styles.stage}>
        {isWaiting ? (
          <Spinner />
        ) : (
          <>
            {frames.length > 0 ? (
              <img className={styles.frame} src={chosen} alt="" draggable={false} />
            ) : (
              <AppImage source="file" path={asset.thumbnail} fit="contain" className={styles.frame} />
            )}
            <AppImage
              source="asset"
              path={`assets/source/bg_edit_video_${isLandscape ? 'landscape' : 'portrait'}.svg`}
              fit="cover"
              className={styles.veil}
            />
          </>
        )}
        <p className={styles.hint}>{t('chooseCoverHint')}</p>
      </div>
    </Page>
  );
});

const FrameStrip = observer(function FrameStrip({ editor }: { editor: VideoEditController }) {
  const strip = useRef<HTMLDivElement>(null);
  useEffect(() => followFinger(strip.current!, (x) => editor.selectFrameAt(x)), [editor]);
  const { frames, frameCount, selectedFrame } = editor;
  return (
    <div ref={strip} className={styles.strip} data-testid="cover_strip">
      {Array.from({ length: frameCount }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: each has its place in time
        <Frame key={index} file={frames[index]} isChosen={index === selectedFrame} />
      ))}
    </div>
  );
});

function Frame({ file, isChosen }: { file?: Blob; isChosen: boolean }) {
  const address = useObjectUrl(file);
  return (
    <span className={styles.tile} data-chosen={isChosen}>
      {address && <img src={address} alt="" draggable={false} />}
    </span>
  );
}

/** Tells where a finger lies on an element from its first touch on, in design units. */
function followFinger(element: HTMLElement, listener: (x: number) => void): () => void {
  const listening = new AbortController();
  const tell = ({ clientX, buttons }: PointerEvent) => {
    if (buttons > 0) listener((clientX - element.getBoundingClientRect().left) / pixelsPerUnit(element));
  };
  const { signal } = listening;
  element.addEventListener('pointerdown', tell, { signal });
  element.addEventListener('pointermove', tell, { signal });
  return () => listening.abort();
}
