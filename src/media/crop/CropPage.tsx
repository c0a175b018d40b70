/*
 * Page on which the user positions a picture behind a frame and confirms the crop. The controller
 * holds the state, `CropStage` turns gestures into changes of its frame, and the footer chooses
 * the aspect ratio or confirms. If the ratio is fixed, the list of options is empty and only the
 * confirm button remains.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Page } from '@/ui_kit/layout/Page';
import { CropController, type CropOptions, type CroppedImage } from './CropController';
import styles from './CropPage.module.css';
import { CropStage } from './CropStage';

/**
 * The picture's own ratio has no name. `aspectRatioName` is undefined at first too, so that option
 * starts out pressed. Choosing any option creates a new frame, which discards earlier moves and
 * zooms.
 */
export default observer(function CropPage({ options }: { options: CropOptions }) {
  const close = useClose<CroppedImage>();
  // `close` is the controller's `finish` callback, so the page closes with the cropped image only
  // after the new file has been stored.
  const crop = usePageController((services) => new CropController(services, options, close));
  const { maxSize } = options;
  return (
    <Page
      background="softBlack"
      title={t('cropImage') + (maxSize ? `(${maxSize.width}*${maxSize.height})` : '')}
      start={<NavBackButton color="#ffffff" />}
      statusBar="light"
      scrolls={false}
      testId="crop"
      bottom={
        <footer className={styles.answers}>
          {crop.aspectRatioOptions.map((option) => (
            <Pressable
              key={option.name ?? ''}
              className={styles.aspectRatio}
              aria-pressed={option.name === crop.aspectRatioName}
              onClick={() => crop.chooseAspectRatio(option)}
            >
              {option.name ?? t('ownShape')}
            </Pressable>
          ))}
          <AppButton
            height={36}
            radius={18}
            labelSize={14}
            className={styles.done}
            onClick={() => crop.confirm()}
          >
            {t('ok')}
          </AppButton>
        </footer>
      }
    >
      <CropStage crop={crop} />
    </Page>
  );
});
