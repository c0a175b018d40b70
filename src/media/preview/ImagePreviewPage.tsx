/*
 * Shows a picked picture with zoom, an edit button, an optional snap checkbox and a confirm
 * button. The picture lives in local state: it starts as the one from the options, and each
 * successful crop replaces it. Confirming closes the page with the current picture and the snap
 * choice, so the caller receives the cropped version.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { makeZoomable } from '@/ui_kit/gestures/makeZoomable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import { Page } from '@/ui_kit/layout/Page';
import { cropImageForUpload } from '../cropImageForUpload';
import styles from './ImagePreviewPage.module.css';

export interface ImagePreviewOptions {
  picture: GalleryAsset;
  /** Offers to send the picture as a snap, which the receiver can open only once. */
  canBeSnap?: boolean;
  /** The button that confirms the picture says "Done" instead of "Send". */
  isOnlyPicked?: boolean;
}

export interface PreviewedImage {
  picture: GalleryAsset;
  /**
   * Stays false unless the checkbox was offered and ticked.
   */
  isSnap: boolean;
}

/** Shows a picked picture in full size, so that the user can check and crop it before it is sent. */
export default observer(function ImagePreviewPage({ options }: { options: ImagePreviewOptions }) {
  // The options only provide the starting value; a later change to `options.picture` would not
  // reach this state.
  const [picture, setPicture] = useState(options.picture);
  const [isSnap, setSnap] = useState(false);
  const close = useClose<PreviewedImage>();
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  // Runs once after mounting. This suffices because a crop only changes the image's path, while
  // both elements stay in place. The returned value serves as the cleanup on unmounting.
  useEffect(() => makeZoomable(box.current!, content.current!), []);
  const edit = async () => {
    // Cropping starts from the current picture, so a second crop cuts from the result of the
    // first.
    const cropped = await cropImageForUpload({ picture });
    // Without a result, the picture stays as it was. `preview` and `thumbnail` must come after the
    // spreads, since they override the old paths; otherwise the page, which draws `preview`, could
    // still show the uncropped picture.
    if (cropped) setPicture({ ...picture, ...cropped, preview: cropped.path, thumbnail: cropped.path });
  };
  return (
    <Page
      background="softBlack"
      statusBar="light"
      scrolls={false}
      start={<NavBackButton color="#ffffff" />}
      testId="image_preview"
      bottom={
        <footer className={styles.bottom}>
          <AppButton height={26} radius={13} labelSize={11} background="#2a2b2e" onClick={edit}>
            {t('editImage')}
          </AppButton>
          {options.canBeSnap && (
            <span className={styles.snap}>
              <AppCheckbox checked={isSnap} onChange={setSnap} size={13} gap={6}>
                {t('snap')}
              </AppCheckbox>
            </span>
          )}
          <AppButton
            className={styles.send}
            height={26}
            radius={13}
            labelSize={11.5}
            onClick={() => close({ picture, isSnap })}
          >
            {t(options.isOnlyPicked ? 'done' : 'send')}
          </AppButton>
        </footer>
      }
    >
      <div ref={box} className={styles.box}>
        <div ref={content} className={styles.picture}>
          <AppImage source="file" path={picture.preview} fit="contain" className={styles.whole} />
        </div>
      </div>
    </Page>
  );
});
