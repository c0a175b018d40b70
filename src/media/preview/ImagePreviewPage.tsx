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
  /** Whether the picture may become one that is seen once. */
  offersSnap?: boolean;
  /** It stays with the user: nothing is sent. */
  isKept?: boolean;
}

export interface PreviewedImage {
  picture: GalleryAsset;
  isSnap: boolean;
}

/** One picked picture in full size: nothing is sent before the user has seen what it is, and cut it as they like. */
export default observer(function ImagePreviewPage({ options }: { options: ImagePreviewOptions }) {
  const [picture, setPicture] = useState(options.picture);
  const [isSnap, setSnap] = useState(false);
  const close = useClose<PreviewedImage>();
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => makeZoomable(box.current!, box.current!.firstElementChild as HTMLElement), []);
  const edit = async () => {
    const cut = await cropImageForUpload({ picture });
    if (cut) setPicture({ ...picture, ...cut, preview: cut.path, thumbnail: cut.path });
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
          {options.offersSnap && (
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
            {t(options.isKept ? 'done' : 'send')}
          </AppButton>
        </footer>
      }
    >
      <div ref={box} className={styles.box}>
        <div className={styles.picture}>
          <AppImage source="file" path={picture.preview} fit="contain" className={styles.whole} />
        </div>
      </div>
    </Page>
  );
});
