import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import type { ChatFunction } from './ChatInputModel';
import styles from './FunctionPanel.module.css';

export const FunctionPanel = observer(function FunctionPanel({
  functions,
}: {
  functions: readonly ChatFunction[];
}) {
  return (
    <div className={styles.panel} data-testid="function_panel">
      {functions.map(
        ({ place, title, icon, isNew, run }) =>
          place === 'panel' && (
            <Pressable key={title} className={styles.tile} onClick={() => void run()}>
              <span className={styles.picture}>
                <Icon name={icon} width={32} />
              </span>
              {t(title)}
              {isNew && (
                <AppImage
                  source="asset"
                  path="assets/images/vip_center_new.png"
                  width={25}
                  height={13}
                  className={styles.new}
                />
              )}
            </Pressable>
          ),
      )}
    </div>
  );
});
