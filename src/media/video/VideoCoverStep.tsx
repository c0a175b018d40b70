/*
 * Lets the user pick a video's cover from a strip of frames and see the choice at full size.
 * Pointer events on the strip go to `CoverFrames.selectAt`, which changes the selected index, and
 * the observing components then render again. Frames arrive one after the other, so the strip and
 * the large picture both have to cope with frames that aren't decoded yet.
 */
import { observer } from 'mobx-react-lite';
import type { PointerEvent } from 'react';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Spinner } from '@/ui_kit/buttons/Spinner';
import { AppImage } from '@/ui_kit/images/AppImage';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { Page } from '@/ui_kit/layout/Page';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import type { CoverFrames } from './CoverFrames';
import styles from './VideoCoverStep.module.css';
import type { VideoEditController } from './VideoEditController';

/** The last step: the user chooses a frame as the video's cover. */
export const VideoCoverStep = observer(function VideoCoverStep({ editor }: { editor: VideoEditController }) {
  // The spinner can't stay forever after a failure: when loading ends without a frame, the count
  // drops to 0, `isLoading` becomes false, and `Cover` shows the thumbnail.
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
          <FrameStrip cover={editor.cover} />
          <GradientActionButton width={115} height={36} radius={18} onClick={editor.finish}>
            {t('next')}
          </GradientActionButton>
        </footer>
      }
    >
      <div className={styles.stage}>
        {editor.cover.isLoading ? <Spinner /> : <Cover editor={editor} />}
        <p className={styles.hint}>{t('chooseCoverHint')}</p>
      </div>
    </Page>
  );
});

/** Shows the selected frame or, if the phone can't decode any, the video's thumbnail. */
const Cover = observer(function Cover({ editor }: { editor: VideoEditController }) {
  const { cover, isLandscape, asset } = editor;
  // Hooks must run in each render, so this one is called even when no frame is selected.
  const selectedUrl = useObjectUrl(cover.selected);
  return (
    <>
      {cover.selected ? (
        <img className={styles.frame} src={selectedUrl} alt="" draggable={false} />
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
  );
});

/**
 * Has a tile for each expected frame, decoded or not, so the tiles keep their places while
 * pictures arrive. When loading ends, the tiles of frames that couldn't be decoded disappear.
 */
const FrameStrip = observer(function FrameStrip({ cover }: { cover: CoverFrames }) {
  const selectFrame = ({ currentTarget, clientX, buttons }: PointerEvent) => {
    // A mouse also sends move events while it merely hovers, and these mustn't change the cover.
    const isPressed = buttons > 0;
    // Converts screen pixels to the layout units that `selectAt` expects. With the strip's left
    // edge at 20, a pointer at 220 and 2 pixels per unit, x is 100.
    const x = (clientX - currentTarget.getBoundingClientRect().left) / pixelsPerUnit(currentTarget);
    if (isPressed) cover.selectAt(x);
  };
  return (
    <div
      className={styles.strip}
      onPointerDown={selectFrame}
      onPointerMove={selectFrame}
      data-testid="cover_strip"
    >
      {Array.from({ length: cover.count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: each has its place in time
        <Frame key={index} file={cover.decoded[index]} isSelected={index === cover.selectedIndex} />
      ))}
    </div>
  );
});

/**
 * Without a file, the tile is rendered empty but can still carry the selection mark, as the first
 * one does before its frame arrives.
 */
function Frame({ file, isSelected }: { file?: Blob; isSelected: boolean }) {
  const url = useObjectUrl(file);
  return (
    <span className={styles.tile} data-selected={isSelected}>
      {url && <img src={url} alt="" draggable={false} />}
    </span>
  );
}
