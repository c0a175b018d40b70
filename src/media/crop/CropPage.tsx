import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { LocalFile } from '@/device/files';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Page } from '@/ui_kit/layout/Page';
import { CropController, type CropOptions } from './CropController';
import styles from './CropPage.module.css';
import { CropStage } from './CropStage';

export default observer(function CropPage({ options }: { options: CropOptions }) {
  const close = useClose<LocalFile>();
  const crop = usePageController((services) => new CropController(services, options, close));
  const { width, height } = options.most;
  return (
    <Page
      ground="black"
      title={`${t('text00054')}(${width}*${height})`}
      start={<NavBackButton color="#ffffff" />}
      statusBar="light"
      scrolls={false}
      testId="crop"
      bottom={
        <footer className={styles.answers}>
          <AppButton
            height={36}
            radius={18}
            labelSize={14}
            className={styles.done}
            onClick={() => crop.confirm()}
          >
            {t('text00238')}
          </AppButton>
        </footer>
      }
    >
      <CropStage crop={crop} />
    </Page>
  );
});
